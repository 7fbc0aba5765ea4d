import type PlatformService from '../../services/platform/index.ts';
import { opaqueFile, type OpaqueFile } from '../../services/platform/index.ts';
import type PlayContentService from '../../services/play-content/index.ts';
import { VideoTypes } from '../enums/index.ts';
import type { VideoContent } from './index.ts';
import type Video from './index.ts';

/** A client that the backend hasn't registered yet saves its items with this client id. */
const UNREGISTERED = 5;

function clientOf({ meta }: VideoContent, ownId: unknown) {
  const id = meta && 'client_id' in meta ? meta.client_id : (ownId ?? UNREGISTERED);
  if (!id) throw new Error('could not convert video to playlist item: no client id');
  return id;
}

/**
 * A picture in a queue exists only in memory. This stores it in the application's cache, so that the saved playlist can
 * show it later.
 */
async function keepPicture(content: VideoContent, playContent: PlayContentService) {
  const data = content.url?.slice(content.url.indexOf(',') + 1) ?? '';
  return opaqueFile(await playContent.cacheVideo(content, data));
}

/**
 * Returns the files that the item needs, which are paths in the desktop application. A picture from a playlist has no
 * `file`, but the path of a cached file in `meta`.
 */
export const filesOf = ({ content: { file, meta } }: Video) => [file, meta?.path].filter(Boolean);

export async function playlistItem(
  content: VideoContent,
  platform: PlatformService,
  playContent: PlayContentService,
  ownId: unknown,
) {
  const { meta, status, subType, thumbnailUrl, title, type, url } = content;
  if (status === 'processing' || status === 'error') return null;
  if (status === 'unavailable') return { ...meta, video_type: VideoTypes.LOCAL };
  const client_id = clientOf(content, ownId);
  if (type === VideoTypes.URL) {
    return {
      // For a film from a cloud drive, the backend fills in the drive token of the user who opens the playlist.
      access_token: null,
      client_id,
      file_hash: null,
      path: meta?.path ?? url,
      thumbnail_url: thumbnailUrl ?? null,
      title,
      video_sub_type: subType ?? null,
      video_type: type,
    };
  }

  let kept: OpaqueFile | undefined;
  const fileOf = async () => (kept ??= content.file ?? (await keepPicture(content, playContent)));
  const path = meta?.path ?? platform.serializeFile(await fileOf());
  if (!path) throw new Error('could not convert video to playlist item: no path');
  const file_hash = meta?.file_hash ?? (await platform.getFileHash(await fileOf()));
  return { client_id, file_hash, path, video_type: type };
}
