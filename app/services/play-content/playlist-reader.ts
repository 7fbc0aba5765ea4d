import Video, { type VideoMeta } from '../../lib/content-item/index.ts';
import { VideoSubTypes, VideoTypes, type VideoSubType } from '../../lib/enums/index.ts';
import { sideBySide } from '../../lib/util/sideBySide.ts';
import type VideoPlaylist from '../../models/video-playlist.ts';
import type { PlaylistEntry } from '../../models/video-playlist.ts';
import type { OpaqueFile } from '../platform/index.ts';
import { headersFor } from './cloud-drive.ts';
import type PlayContentService from './index.ts';

/** An entry of a playlist as the backend keeps it. */
interface PlaylistItem extends VideoMeta {
  access_token?: string | null;
  thumbnail_url?: string | null;
  title?: string | null;
  video_sub_type?: VideoSubType | null;
  video_type: string;
}

const itemOf = (entry: PlaylistEntry) => entry as unknown as PlaylistItem;

function linkOf({ cloud, logger }: PlayContentService, item: PlaylistItem) {
  const video = Video.newDefault();
  video.setUrl(item.path ?? '', item.title ?? '', headersFor(item.access_token), item.video_sub_type ?? undefined);
  if (item.thumbnail_url) {
    video
      .updateThumbnailUrl(cloud, item.thumbnail_url)
      .catch((error: unknown) => logger.info('a link of a playlist has no picture', { error }));
  }
  return video;
}

/**
 * Returns the file of an entry. Throws if this client can't use the file, for example because it is on another device.
 */
async function fileOf({ currentUser, platform }: PlayContentService, item: PlaylistItem): Promise<OpaqueFile> {
  const { client_id, file_hash, path } = item;
  if (!platform.hasVideoPlaylistLocalFiles) throw new Error('no local files in playlists');
  await currentUser.registeredClientId();
  if (String(client_id) !== currentUser.clientId) throw new Error('client ID mismatch');
  const file = await platform.deserializeFile(path ?? '');
  if (!file) throw new Error('file unavailable');
  if ((await platform.getFileHash(file)) !== file_hash) throw new Error('file hash mismatch');
  return file;
}

/** Reads a file of a playlist. Resolves with null for a picture if the room's displays can't show it. */
async function localOf(service: PlayContentService, item: PlaylistItem, meta: VideoMeta, playsPictures: boolean) {
  const { platform, storage } = service;
  const { file_hash: originalHash, path, video_type } = item;
  const file = await fileOf(service, item);
  const cached = storage.cachedVideos[path ?? ''];
  if (!cached && video_type === VideoTypes.IMAGE) throw new Error('cached content can no longer be found');
  if (cached && playsPictures) {
    const { info, mime, originalHash, originalMime, title } = cached;
    const fields = { mime, originalHash, originalMime, title, meta, ...(info ? { info } : {}) };
    if (cached.type === VideoTypes.LOCAL) return Video.newFile({ ...fields, file });
    return Video.newImage({ ...fields, url: `data:image/jpeg;base64,${await service.getCachedVideoData(path ?? '')}` });
  }
  if (video_type !== VideoTypes.LOCAL) return null;
  const title = await platform.getFileName(file);
  const mime = await service.getFileMime(file, title);
  return Video.newFile({ file, meta, mime, originalHash: originalHash ?? undefined, originalMime: mime, title });
}

/** Films of a cloud drive are stored as links, too. A school that plays no links still offers the drive. */
const mayPlayLink = ({ currentUser }: PlayContentService, { video_sub_type }: PlaylistItem) =>
  currentUser.enableVideoDirect || video_sub_type === VideoSubTypes.GOOGLE_DRIVE;

/** Turns an entry into an item of a queue. Resolves with null if the user can't play the entry in this room. */
export async function readEntry(service: PlayContentService, entry: PlaylistEntry, playsPictures: boolean) {
  const item = itemOf(entry);
  const { client_id, file_hash, path } = item;
  const meta = { client_id, file_hash, path };
  if (item.video_type === VideoTypes.URL) return mayPlayLink(service, item) ? linkOf(service, item) : null;
  try {
    return await localOf(service, item, meta, playsPictures);
  } catch (error) {
    service.logger.warn('a file of a playlist is unavailable', { error });
    return Video.newUnavailable(meta);
  }
}

/**
 * Reads a playlist and hands the items that can be played to `use`. If the playlist is deleted meanwhile, its files stay
 * until `use` has ended.
 */
export function usePlaylist<Result>(
  service: PlayContentService,
  { video_playlist_items }: VideoPlaylist,
  use: (videos: Video[]) => Result | Promise<Result>,
) {
  const entries = video_playlist_items ?? [];
  // The user may leave the room meanwhile. Then nobody knows any longer what the room's displays can play.
  const playsPictures = service.platform.hasPlayContent;
  return service.filesInUse.during<Result>(
    entries.map(({ path }) => path),
    async () => {
      const videos = await sideBySide(entries, (entry) => readEntry(service, entry, playsPictures));
      return use(videos.filter((video) => video !== null));
    },
  );
}
