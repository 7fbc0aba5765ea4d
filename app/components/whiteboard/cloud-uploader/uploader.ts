import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import type { LinkedAccount, Presign } from '../../../services/cloud/operations/content.ts';
import type { Data } from '../../../services/cloud/request.ts';
import type { TextKey } from '../../../lib/texts.ts';

interface UploaderArgs {
  /** Returns the picture as a data URL. */
  onGetDataUrl: () => string | null | undefined;
  /** Opens the page that links an account, with these additional parameters. */
  onNeedLink: (params: Data) => unknown;
  onUploadSuccess: () => unknown;
}

export interface Texts {
  accessNeeded: TextKey;
  failed: TextKey;
  loading: TextKey;
  location: TextKey;
  logIn: TextKey;
  loggedInAs: TextKey;
  loggedOut: TextKey;
  save: TextKey;
  saveError: TextKey;
  saveHeading: TextKey;
  saved: TextKey;
  signOut: TextKey;
  warnings: { media: TextKey; videos?: TextKey };
}

/** Saves a picture to one service, with the account that the user has linked there. */
export default abstract class Uploader extends DuruComponent<{ Args: UploaderArgs }> {
  @tracked email: string | null = null;
  /** Is set when a request about the linked account has failed. */
  @tracked error = false;
  @tracked inFlight = false;
  /** Whether the user must still allow Duru to write to the account. */
  @tracked needsApproval = false;
  @tracked hasSignage = false;
  @tracked hasVideoPlaylistItems = false;

  abstract readonly texts: Texts;
  abstract readonly icon: string;
  /** The name of the event that the client reports to the backend after it has saved a picture. */
  abstract readonly event: string;
  readonly labels: { authorise?: string; save?: string } = {};

  abstract get linkParams(): Data;
  protected abstract getAccount(): Promise<LinkedAccount>;
  protected abstract getPresignedUrl(): Promise<Presign>;
  protected abstract unlinkAccount(): Promise<unknown>;

  constructor(owner: Owner, args: UploaderArgs) {
    super(owner, args);
    void this.doInitialFetch();
  }

  /** The additional data of the event that the client reports after a saved picture. */
  protected get eventData(): Data | undefined {
    return undefined;
  }

  /** The text that tells the user why nothing can be saved to the linked account: it has no notebook, for example. */
  get obstacle(): TextKey | undefined {
    return undefined;
  }

  /** Whether the user must still choose a place for the picture, such as a page of a notebook. */
  get disableUpload() {
    return false;
  }

  async doInitialFetch() {
    this.inFlight = true;
    await this.fetchAccount();
    this.inFlight = false;
  }

  protected async fetchAccount() {
    try {
      const account = await this.getAccount();
      this.email = account.email;
      this.needsApproval = !account.has_scopes;
      this.hasSignage = account.has_signage;
      this.hasVideoPlaylistItems = account.has_video_playlist_items;
    } catch (error) {
      this.logger.warn('failed to fetch the linked account', { error });
      this.error = true;
    }
  }

  link = () => void this.args.onNeedLink(this.linkParams);

  unlink = async () => {
    this.inFlight = true;
    try {
      await this.unlinkAccount();
      await this.fetchAccount();
    } catch (error) {
      this.logger.warn('failed to unlink the account', { error });
      this.error = true;
    }
    this.inFlight = false;
  };

  upload = async () => {
    const { cloud, eventData, logger, notifications, platform } = this;
    try {
      // Take the picture now. Before the backend answers, the user may close the dialog, and the caller may have
      // another picture.
      const picture = this.args.onGetDataUrl();
      const { fields, key_prefix, url } = await this.getPresignedUrl();
      if (!picture) throw new Error('there is no picture');
      await cloud.uploadAnnotationToS3(fields, key_prefix, url, picture, platform.getScreenshotFileName());
      // If the user has closed this dialog, the caller may have opened another dialog since, and must not close that
      // one.
      if (!this.isDestroying) this.args.onUploadSuccess();
    } catch (error) {
      logger.warn('failed to save the picture', { error });
      notifications.showWarning(this.t(this.texts.saveError));
      return;
    }
    notifications.show(this.icon, this.t(this.texts.saved));
    void cloud.sendEvent(this.event, eventData);
  };
}
