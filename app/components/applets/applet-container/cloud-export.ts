import type { PagePayload, RequestPayload } from '../../../services/applet/messages.ts';

type Answer = PagePayload<'export-to-cloud-response'>;
type Destination = RequestPayload<'export-to-cloud'>['destination'];

const LABELS: Record<Destination, string> = {
  'google-drive': 'Google Drive',
  'one-drive': 'OneDrive',
  'one-note': 'OneNote',
};

/**
 * A request of an applet's page to save a picture in the user's cloud storage. Tells the page whether `CloudUploader`
 * has saved it.
 */
export default class CloudExport {
  constructor(
    private dataUrl: string,
    readonly destination: Destination,
    private answer: (answer: Answer) => void,
  ) {}

  getDataUrl = () => this.dataUrl;

  saved = () =>
    this.answer({ failureReason: undefined, message: `Saved to ${LABELS[this.destination]}.`, success: true });

  closed = () => this.answer({ failureReason: 'upload-cancelled', message: 'Export cancelled.', success: false });

  linkingCancelled = () =>
    this.answer({
      failureReason: 'account-linking-cancelled',
      message: 'Account linking unsuccessful.',
      success: false,
    });
}
