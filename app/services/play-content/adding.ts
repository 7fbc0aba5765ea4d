import { next } from '@ember/runloop';
import Video, { type VideoContent } from '../../lib/content-item/index.ts';
import type VideoPlaylist from '../../models/video-playlist.ts';
import type { OpaqueFile } from '../platform/index.ts';
import { convertFile, getFileMime, type Converted, type Source } from './conversion.ts';
import type PlayContentService from './index.ts';
import { isMedia } from './kinds.ts';

/**
 * Returns the name of the queue to which an item is added. `playlist` is the playlist that was open when the user chose
 * the item. If none was open, the item belongs to the main queue, even if the user has opened a playlist since.
 */
const queueFor = ({ selectedPlaylist }: PlayContentService, playlist: VideoPlaylist | null) =>
  playlist === null && selectedPlaylist ? 'currentQueue' : 'videoQueue';

export const isFull = (service: PlayContentService, playlist: VideoPlaylist | null) =>
  service[queueFor(service, playlist)].length >= service.socket.videoLimit;

export function append(service: PlayContentService, video: Video, playlist = service.selectedPlaylist) {
  const name = queueFor(service, playlist);
  video.updateIndex(service[name].length);
  service[name] = [...service[name], video];
  if (name === 'videoQueue') service.playlistDirty = true;
}

/**
 * Replaces an item by other items, in its place or at the end of its queue. Looks for the item in the open playlist and
 * in the main queue, because the user may have opened a playlist since choosing it. Returns false when the user has
 * removed the item.
 */
export function replace(service: PlayContentService, old: Video, videos: Video[], atEnd = false) {
  const name = (['videoQueue', 'currentQueue'] as const).find((each) => service[each].includes(old));
  if (!name) return false;
  const queue = service[name];
  const place = queue.indexOf(old);
  const [before, after] = [queue.slice(0, place), queue.slice(place + 1)];
  const room = Math.max(0, service.socket.videoLimit - before.length - after.length);
  if (videos.length > room) service.displayQueueLimitWarning();
  const added = videos.slice(0, room);
  service[name] = atEnd ? [...before, ...after, ...added] : [...before, ...added, ...after];
  Video.updateIndices(service[name]);
  return true;
}

function itemOf({ data, info, type }: Converted, { hash, mime, title }: Source) {
  const fields: Partial<VideoContent> = { mime, originalHash: hash, originalMime: mime, title };
  if (info) fields.info = info;
  return type === 'image'
    ? Video.newImage({ ...fields, url: data as string })
    : Video.newFile({ ...fields, file: data as OpaqueFile });
}

/** Converts a file, and puts its pictures and media in the place of its placeholder. Never rejects. */
export async function convert(
  service: PlayContentService,
  placeholder: Video,
  room: number,
  read: () => Promise<Source>,
) {
  const { logger, platform } = service;
  try {
    const source = await read();
    const videos = (await convertFile(service, source, room)).map((entry) => itemOf(entry, source));
    if (!replace(service, placeholder, videos)) logger.warn('video item cannot be found');
    else Video.updateVideoMetadata(videos, platform);
  } catch (error) {
    logger.warn('convert file callback failed', { error });
    fail(service, placeholder);
  }
}

function fail(service: PlayContentService, placeholder: Video) {
  const { title } = placeholder.content;
  replace(service, placeholder, [new Video({ type: 'local', status: 'error', title })], true);
}

export const onNextTurn = (run: () => Promise<void>) =>
  new Promise<void>((resolve) => next(() => void run().then(resolve)));

export async function processFiles(service: PlayContentService, files: OpaqueFile[], room: number) {
  const { intl, logger, maxFileSize, notifications, platform, selectedPlaylist, socket, visit } = service;
  const conversions: Promise<void>[] = [];
  let isAnyTooLarge = false;

  for (const file of files) {
    if (isFull(service, selectedPlaylist)) {
      service.displayQueueLimitWarning();
      break;
    }
    let title = '';
    try {
      title = await platform.getFileName(file);
      const hash = await platform.getFileHash(file);
      const mime = await getFileMime(service, file, title);
      const size = isMedia(mime) ? 0 : await platform.getFileSize(file);
      if (service.visit !== visit) return;

      if (isMedia(mime)) {
        const video = Video.newFile({ file, mime, originalHash: hash, originalMime: mime, title });
        append(service, video, selectedPlaylist);
        video.updateVideoMetadata(platform);
      } else if (!socket.hasPlayContentFeature) {
        notifications.showWarning(intl.t('service_play_content.file_support_error_notification'));
      } else if (size > maxFileSize) {
        logger.warn('file too big', { size });
        isAnyTooLarge = true;
      } else {
        const placeholder = new Video({ type: 'local', status: 'processing', title });
        append(service, placeholder, selectedPlaylist);
        const read = async () => ({ ...(await platform.getFileData(file)), hash, mime, title });
        conversions.push(onNextTurn(() => convert(service, placeholder, room, read)));
      }
    } catch (error) {
      if (service.visit !== visit) return;
      logger.warn('a file cannot be read', { error });
      append(service, new Video({ type: 'local', status: 'error', title }), selectedPlaylist);
    }
  }

  if (isAnyTooLarge) {
    const words = { files: files.length, platform: platform.wrapper };
    notifications.showWarning(intl.t('service_play_content.large_files_error_notification_icu', words));
  }
  await Promise.all(conversions);
}
