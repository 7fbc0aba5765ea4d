import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';
import type CloudService from '../services/cloud/index.ts';
import type StoreService from '../services/store/index.ts';

export type PlaylistEntry = Record<string, unknown>;

/** A list of content that was saved under a name. */
export default class VideoPlaylist extends Model {
  declare [Type]: 'video-playlist';

  @attr('string') declare name: string;
  @attr() declare video_playlist_items?: PlaylistEntry[] | null;
}

interface Services {
  cloud: CloudService;
  store: StoreService;
}

/**
 * Saves a playlist, which replaces any other with the same name. The backend may answer with the old playlist's id. The
 * record store refuses such an id for a new record, so this puts the answer into the store as a loaded record.
 */
export async function storePlaylist({ cloud, store }: Services, name: string, items: PlaylistEntry[]) {
  const { video_playlist } = await cloud.savePlaylist(name, items);
  // Some backends answer with the id only.
  const saved = { name, video_playlist_items: items, ...video_playlist };
  const [playlist] = store.restore('video-playlist', [saved]) as VideoPlaylist[];
  return playlist!;
}
