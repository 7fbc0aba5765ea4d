/*
 * Turns the entries of a saved playlist into items for the queue. `readPlaylist` goes through them
 * in order and sends links to `linkOf` and everything else to `localOf`, which first has `fileOf`
 * check that the file is usable here. A file that fails a check becomes an unavailable item, so
 * one bad entry doesn't stop the rest. Entries that can't be played in this room are returned
 * unchanged in `hidden`.
 */
import { VideoTypes, type VideoSubType } from '../../../lib/enums/index.ts';
import Video, { type VideoMeta } from '../../../lib/content-item/index.ts';
import type VideoPlaylist from '../../../models/video-playlist.ts';
import type { OpaqueFile } from '../../../services/platform/index.ts';
import type RouteDirectVideo from './index.gts';

/** An entry of a playlist as the backend keeps it. */
interface PlaylistItem extends VideoMeta {
  access_token?: string | null;
  thumbnail_url?: string | null;
  title?: string | null;
  video_sub_type?: VideoSubType | null;
  video_type: string;
}

export const headersFor = (accessToken: string | null | undefined): Record<string, string> =>
  accessToken ? { Authorization: `Bearer ${accessToken}` } : {};

function linkOf({ cloud, logger }: RouteDirectVideo, item: PlaylistItem) {
  const video = Video.newDefault();
  video.setUrl(item.path ?? '', item.title ?? '', headersFor(item.access_token), item.video_sub_type ?? undefined);
  // The picture is not awaited: the link is returned at once, and a failure is only logged.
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
async function fileOf({ currentUser, platform, storage }: RouteDirectVideo, item: PlaylistItem): Promise<OpaqueFile> {
  const { client_id, file_hash, path, video_type } = item;
  if (!platform.hasVideoPlaylistLocalFiles) throw new Error('no local files in playlists');
  // Compared as strings, so a numeric 12 matches the text `12`.
  if (String(client_id) !== String(currentUser.clientId)) throw new Error('client ID mismatch');
  const file = await platform.deserializeFile(path ?? '');
  if (!file) throw new Error('file unavailable');
  // The path alone is not enough, since the file there may have changed since the playlist was
  // saved.
  if ((await platform.getFileHash(file)) !== file_hash) throw new Error('file hash mismatch');
  if (video_type === VideoTypes.IMAGE && !storage.cachedVideos[path ?? '']) {
    throw new Error('cached content can no longer be found');
  }
  return file;
}

/** Reads a file of a playlist. Resolves with null for a picture if the client can't play pictures in this room. */
async function localOf(screen: RouteDirectVideo, item: PlaylistItem, meta: VideoMeta) {
  const { platform, playContent, storage } = screen;
  const { file_hash: originalHash, path, video_type } = item;
  const file = await fileOf(screen, item);
  const cached = storage.cachedVideos[path ?? ''];
  if (cached && platform.hasPlayContent) {
    // Within this block `originalHash` is the cached value and hides the outer one, which is the
    // entry's `file_hash`.
    const { info, mime, originalHash, originalMime, title } = cached;
    const fields = { mime, originalHash, originalMime, title, meta, ...(info ? { info } : {}) };
    if (cached.type === VideoTypes.LOCAL) return Video.newFile({ ...fields, file });
    return Video.newImage({
      ...fields,
      url: `data:image/jpeg;base64,${await playContent.getCachedVideoData(path ?? '')}`,
    });
  }
  // A picture gets this far only if it is cached but the platform lacks `hasPlayContent`. Without
  // a cached copy, `fileOf` has already thrown, which makes the entry unavailable instead of
  // hidden.
  if (video_type !== VideoTypes.LOCAL) return null;
  const title = await platform.getFileName(file);
  const mime = await playContent.getFileMime(file, title);
  return Video.newFile({ file, meta, mime, originalHash: originalHash ?? undefined, originalMime: mime, title });
}

export interface PlaylistContent {
  videos: Video[];
  /**
   * The links and pictures that this user can't play in this room. They must stay in the playlist when the user saves
   * it.
   */
  hidden: Record<string, unknown>[];
}

export async function readPlaylist(
  screen: RouteDirectVideo,
  { video_playlist_items }: VideoPlaylist,
): Promise<PlaylistContent> {
  const videos: Video[] = [];
  const hidden: Record<string, unknown>[] = [];
  // Entries are awaited one by one, which keeps the playlist's order. A link, a missing file and a
  // good file give three videos, with the unavailable one in second place, if the user may play
  // links. Otherwise the link goes to `hidden` and two videos remain.
  for (const entry of video_playlist_items ?? []) {
    const item = entry as unknown as PlaylistItem;
    const { client_id, file_hash, path } = item;
    // Goes to the playable item and the unavailable one alike, so both still carry the fields that
    // identify the saved file.
    const meta = { client_id, file_hash, path };
    if (item.video_type === VideoTypes.URL) {
      if (screen.currentUser.enableVideoDirect) videos.push(linkOf(screen, item));
      else hidden.push(entry);
      continue;
    }
    try {
      const video = await localOf(screen, item, meta);
      if (video) videos.push(video);
      else hidden.push(entry);
    } catch (error) {
      screen.logger.warn('a file of a playlist is unavailable', { error });
      videos.push(Video.newUnavailable(meta));
    }
  }
  return { hidden, videos };
}
