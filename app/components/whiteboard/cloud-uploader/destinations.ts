import type { TextKey } from '../../../lib/texts.ts';
import type CloudService from '../../../services/cloud/index.ts';
import type { Data } from '../../../services/cloud/request.ts';
import GoogleDriveUploader from '../google-drive-uploader/index.gts';
import MicrosoftOnedriveUploader from '../microsoft-onedrive-uploader/index.gts';
import MicrosoftOnenoteUploader from '../microsoft-onenote-uploader/index.gts';

export type CloudDestination = 'google-drive' | 'one-drive' | 'one-note';

export interface Destination {
  name: CloudDestination;
  /** Names the dialog for screen readers. Its own heading comes only when the account is known. */
  heading: TextKey;
  Uploader: typeof GoogleDriveUploader | typeof MicrosoftOnedriveUploader | typeof MicrosoftOnenoteUploader;
  /** The provider on whose page the user links an account. */
  provider: 'google' | 'microsoft';
  /** The query parameters that always go to the page on which the user links an account. */
  linkParams: Data;
  linkHeading: string;
  linkWaiting: TextKey;
  linkError: TextKey;
  /** Sends the backend the code that the page for linking accounts has returned. */
  link: (cloud: CloudService, code: string) => Promise<unknown>;
}

const DESTINATIONS: Destination[] = [
  {
    name: 'google-drive',
    heading: 'google_drive_uploader.save_heading',
    Uploader: GoogleDriveUploader,
    provider: 'google',
    linkParams: {},
    linkHeading: 'Log in to Google',
    linkWaiting: 'route_whiteboard_upload_to_cloud.loading_google_placeholder',
    linkError: 'google_drive_uploader.loading_error',
    link: (cloud, code) => cloud.linkGoogle(code),
  },
  {
    name: 'one-drive',
    heading: 'microsoft_onedrive_uploader.save_heading',
    Uploader: MicrosoftOnedriveUploader,
    provider: 'microsoft',
    linkParams: { service: 'onedrive' },
    linkHeading: 'Log in to Microsoft',
    linkWaiting: 'route_whiteboard_upload_to_cloud.loading_onedrive_placeholder',
    linkError: 'microsoft_onedrive_uploader.loading_error',
    link: (cloud, code) => cloud.linkMicrosoft('onedrive', code),
  },
  {
    name: 'one-note',
    heading: 'microsoft_onenote_uploader.save_heading',
    Uploader: MicrosoftOnenoteUploader,
    provider: 'microsoft',
    linkParams: { service: 'onenote' },
    linkHeading: 'Log in to Microsoft',
    linkWaiting: 'route_whiteboard_upload_to_cloud.loading_onenote_placeholder',
    linkError: 'microsoft_onenote_uploader.loading_error',
    link: (cloud, code) => cloud.linkMicrosoft('onenote', code),
  },
];

export const destinationOf = (name?: string | null) => DESTINATIONS.find((one) => one.name === name);
