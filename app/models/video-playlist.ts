import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** Content that is played together, in its order. */
export default class VideoPlaylist extends Model {
  declare [Type]: 'video-playlist';

  @attr('string') declare name: string;
  @attr() declare video_playlist_items?: Record<string, unknown>[] | null;
}
