import type Video from '../../lib/content-item/index.ts';
import { VideoSubTypes } from '../../lib/enums/index.ts';
import { inTime } from '../../lib/util/inTime.ts';
import type { DriveQuery } from '../cloud/operations/content.ts';
import type PlayContentService from './index.ts';

/** The client waits this long for a new token. After that, it goes on with the old one. */
const PATIENCE_MS = 4000;

export const headersFor = (accessToken: string | null | undefined): Record<string, string> =>
  accessToken ? { Authorization: `Bearer ${accessToken}` } : {};

/**
 * The user's cloud drive. Its files open only with a token, which is good for an hour. So ask here for a new one each
 * time that a file is used.
 */
export default class CloudDrive {
  #token = '';
  #renewals: Promise<unknown> = Promise.resolve();

  constructor(private service: PlayContentService) {}

  /** Lists the files of a folder, a page at a time. Each page comes with a new token. */
  async list(query: DriveQuery) {
    const { access_token, files, next_page_token } = await this.service.cloud.getGoogleDriveItems(query);
    this.#token = access_token;
    return { files, next_page_token };
  }

  /** The headers with the last token, which may have run out. */
  get lastHeaders() {
    return headersFor(this.#token);
  }

  /** Resolves with the headers that open a file of the drive. */
  async headers() {
    await this.renewToken();
    return this.lastHeaders;
  }

  /**
   * Puts a new token into the items that come from the drive. Calls end in the order in which they began, so that what
   * the user plays last also comes last to the display.
   */
  renew(videos: readonly Video[]) {
    return (this.#renewals = Promise.all([this.#renewals, this.renewItems(videos)]));
  }

  private async renewItems(videos: readonly Video[]) {
    const items = videos.filter(({ content }) => content.subType === VideoSubTypes.GOOGLE_DRIVE);
    if (items.length === 0 || !(await this.renewToken())) return;
    for (const item of items) item.updateHeaders(headersFor(this.#token));
  }

  /** Resolves with false when no new token came. */
  private async renewToken() {
    try {
      await inTime(this.list({ page_size: 1, search: '', sort: 'name', sort_direction: 'ascending' }), PATIENCE_MS);
      return true;
    } catch (error) {
      this.service.logger.warn('no new token for the cloud drive', { error });
      return false;
    }
  }
}
