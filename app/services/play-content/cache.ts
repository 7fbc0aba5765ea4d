import type { VideoContent } from '../../lib/content-item/index.ts';
import { filesOf } from '../../lib/content-item/playlist-item.ts';
import { VideoTypes } from '../../lib/enums/index.ts';
import { blobToDataUrl } from '../../lib/util/blobToDataUrl.ts';
import type { CachedVideo } from '../storage/settings.ts';
import type PlayContentService from './index.ts';

/** Opens the cache on the disk. The function `isOwn` in the result tells whether this user may see a file. */
function open({ currentUser, platform, session }: PlayContentService) {
  const files = platform.host.files.contentCache;
  if (!files) throw new Error('not available');
  const organisationId = session.read('organisation')?.id;
  if (!organisationId) throw new Error('missing organisation');
  const userId = currentUser.id ?? undefined;
  const isOwn = (entry: CachedVideo) =>
    entry.organisationId === organisationId && (!entry.userId || entry.userId === userId);
  return { files, isOwn, organisationId, userId };
}

const decode = (base64: string) => Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));

export async function cacheVideo(
  service: PlayContentService,
  content: Partial<VideoContent>,
  data: string | Uint8Array,
) {
  const { filesInUse, logger, platform, storage } = service;
  const { files, isOwn, organisationId, userId } = open(service);
  const { info, mime, originalHash, originalMime, title, type } = content;
  const bytes = typeof data === 'string' ? decode(data) : data;
  const hash = await platform.getBlobHash(new Blob([bytes as BlobPart]));
  for (const [path, entry] of Object.entries(storage.cachedVideos)) {
    if (entry.hash !== hash || entry.info !== info || !isOwn(entry)) continue;
    const letGo = filesInUse.hold(path);
    if (await files.has(path)) {
      logger.info('reusing cached video', { path });
      return path;
    }
    letGo();
  }
  if (type !== VideoTypes.IMAGE && type !== VideoTypes.LOCAL) throw new Error(`unsupported video type ${type}`);
  const path = await files.add(bytes);
  filesInUse.hold(path);
  const entry = { hash, info, mime, organisationId, originalHash, originalMime, title, type, userId };
  // Read the list of cached files only now, because other calls may have changed it while this file was written.
  // A long document adds a file for each of its pages, so don't store the whole list each time.
  storage.writeSoon('cached_videos', { ...storage.cachedVideos, [path]: entry });
  logger.info('cached video', { path });
  return path;
}

export async function getCachedVideoData(service: PlayContentService, path: string) {
  const url = await blobToDataUrl(await open(service).files.read(path));
  return url.slice(url.indexOf(',') + 1);
}

export async function deleteCachedVideos(service: PlayContentService, paths: string[]) {
  if (paths.length === 0) return;
  const { filesInUse, logger, storage } = service;
  const { files, isOwn } = open(service);
  const deleted = new Set<string>();
  for (const path of paths) {
    const entry = storage.cachedVideos[path];
    if (!entry || !isOwn(entry) || filesInUse.has(path)) continue;
    try {
      if (!(await files.remove(path))) logger.warn('cached video missing, treating as deleted', { path });
      deleted.add(path);
    } catch (error) {
      logger.error('error while deleting cached video', { error, path });
    }
  }
  const left = Object.entries(storage.cachedVideos).filter(([path]) => !deleted.has(path));
  await storage.write('cached_videos', Object.fromEntries(left));
  logger.info('deleted cached videos', { left: left.length, paths: [...deleted] });
}

export async function deleteUnusedVideos(service: PlayContentService, used: string[]) {
  const { allVideos, filesInUse, openPlaylist, socket, storage } = service;
  const played = Object.values(socket.videoFiles).map((served) => (served.type === 'local' ? served.file : null));
  const opened = openPlaylist?.files ?? [];
  const needed = new Set<unknown>([...used, ...played, ...opened, ...allVideos.flatMap(filesOf)]);
  // Check here, too, what is in use: the files of a playlist that is being read may lie in the queue, and no longer be
  // held, before the deletion comes to them.
  const unused = Object.keys(storage.cachedVideos).filter((path) => !needed.has(path) && !filesInUse.has(path));
  await deleteCachedVideos(service, unused);
}
