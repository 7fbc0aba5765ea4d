import type Logger from '../../lib/logger/index.ts';
import { blobToDataUrl } from '../../lib/util/blobToDataUrl.ts';

export type PictureType =
  | 'cloud_item_thumbnail'
  | 'emergency_type'
  | 'message_avatar'
  | 'poll_emoji'
  | 'poll_screenshot'
  | 'video_thumbnail'
  | 'wellness_item';

/**
 * Fetches pictures such as avatars and thumbnails, each only once, even if that fails. `clear` forgets the pictures of
 * one type, for example all avatars, so that they are fetched again.
 */
export default class Pictures {
  #byType = new Map<PictureType, Map<string, Promise<string>>>();

  constructor(
    private logger: Logger,
    private headersFor: (address: string) => Record<string, string>,
  ) {}

  get(type: PictureType, id: string, address: string) {
    const key = id.replaceAll('.', '');
    const known = this.#byType.get(type) ?? new Map<string, Promise<string>>();
    const picture = known.get(key) ?? this.fetch(type, key, address);
    this.#byType.set(type, known.set(key, picture));
    return picture;
  }

  /** Without a type, this forgets all pictures. */
  clear(type?: PictureType) {
    if (type) this.#byType.delete(type);
    else this.#byType.clear();
  }

  private async fetch(type: PictureType, id: string, address: string) {
    this.logger.info('fetching picture', { type, id, address });
    const response = await fetch(address, { headers: this.headersFor(address) }).catch(() => undefined);
    if (response?.status !== 200) {
      this.logger.warn('failed to fetch picture', { id, status: response?.status });
      throw new Error('the picture could not be fetched');
    }
    this.logger.info('fetched picture', { type, id });
    return blobToDataUrl(await response.blob());
  }
}
