import Video, { type VideoContent } from '../../lib/content-item/index.ts';
import type { TextKey } from '../../lib/texts.ts';
import { sideBySide } from '../../lib/util/sideBySide.ts';
import type VideoPlaylist from '../../models/video-playlist.ts';
import type { OpaqueFile } from '../platform/index.ts';
import { convertFile, getFileMime, UnsupportedFile, type Converted, type Source } from './conversion.ts';
import type ContentQueue from './content-queue.ts';
import type PlayContentService from './index.ts';
import { isMedia, isPresentation } from './kinds.ts';
import { usePlaylist } from './playlist-reader.ts';

/** A large photo needs some hundred megabytes of memory while it is converted. */
const FILES_AT_ONCE = 3;

/**
 * Where the content belongs that the user has chosen. The user may open a playlist or leave the room while the content is
 * being read.
 */
export interface Target {
  queue: ContentQueue;
  /** How many items the room's displays take. */
  limit: number;
}

/** Whether nobody can see the queue any longer, because its playlist was closed, or because the user has signed out. */
export const isGone = ({ mainQueue, openPlaylist }: PlayContentService, { queue }: Target) =>
  queue !== mainQueue && queue !== openPlaylist;

/** Adds a card for each title. The cards hold the places of content that is still on its way. */
export function addCards(service: PlayContentService, { limit, queue }: Target, titles: string[]) {
  const free = Math.max(0, limit - queue.videos.length);
  if (titles.length > free) service.displayQueueLimitWarning(limit);
  const cards = titles.slice(0, free).map((title) => new Video({ type: 'local', status: 'processing', title }));
  queue.change([...queue.videos, ...cards]);
  return cards;
}

/**
 * Replaces an item by other items, in its place or at the end of the queue. Returns false when the user has removed the
 * item.
 */
export function replace(
  service: PlayContentService,
  { limit, queue }: Target,
  old: Video,
  videos: Video[],
  atEnd = false,
) {
  const place = queue.videos.indexOf(old);
  if (place < 0) return false;
  const [before, after] = [queue.videos.slice(0, place), queue.videos.slice(place + 1)];
  const room = Math.max(0, limit - before.length - after.length);
  if (videos.length > room) service.displayQueueLimitWarning(limit);
  const added = videos.slice(0, room);
  queue.change(atEnd ? [...before, ...after, ...added] : [...before, ...added, ...after]);
  return true;
}

/** Warns the user in one notice, because they can choose hundreds of files at once. */
export function warn({ intl, notifications }: PlayContentService, names: string[], one: TextKey, several: TextKey) {
  const [item] = names;
  if (item === undefined) return;
  notifications.showWarning(names.length === 1 ? intl.t(one, { item }) : intl.t(several, { num: names.length }));
}

export const warnOfUnsupported = (service: PlayContentService, names: string[]) =>
  warn(
    service,
    names,
    'service_play_content.item_support_error_notification_icu',
    'service_play_content.items_support_error_notification_icu',
  );

function itemOf({ data, info, type }: Converted, { hash, mime, title }: Source) {
  const fields: Partial<VideoContent> = { mime, originalHash: hash, originalMime: mime, title };
  if (info) fields.info = info;
  return type === 'image'
    ? Video.newImage({ ...fields, url: data as string })
    : Video.newFile({ ...fields, file: data as OpaqueFile });
}

/**
 * Converts a file, and puts its pictures and media in the place of its card. Never rejects. Resolves with false if the
 * client can't read this type of file.
 */
export async function convert(
  service: PlayContentService,
  target: Target,
  card: Video,
  room: number,
  read: () => Promise<Source>,
) {
  const { logger, platform } = service;
  try {
    const source = await read();
    const videos = (await convertFile(service, source, room)).map((entry) => itemOf(entry, source));
    if (!replace(service, target, card, videos)) logger.warn('video item cannot be found');
    else Video.updateVideoMetadata(videos, platform);
    return true;
  } catch (error) {
    logger.warn('convert file callback failed', { error });
    fail(service, target, card);
    return !(error instanceof UnsupportedFile);
  }
}

function fail(service: PlayContentService, target: Target, card: Video) {
  const { title } = card.content;
  replace(service, target, card, [new Video({ type: 'local', status: 'error', title })], true);
}

export async function processFiles(service: PlayContentService, target: Target, files: OpaqueFile[], room: number) {
  const { intl, logger, maxFileSize, notifications, platform, socket } = service;
  const { hasPlayContentFeature } = socket;
  const nameOf = (file: OpaqueFile) => platform.getFileName(file).catch(() => '');
  const titles = await Promise.all(files.map(nameOf));
  if (isGone(service, target)) return;
  const cards = addCards(service, target, titles);

  const conversions: Promise<unknown>[] = [];
  const unsupported: string[] = [];
  let isAnyTooLarge = false;
  const leaveOut = (card: Video) => replace(service, target, card, []);

  async function process(card: Video, file: OpaqueFile) {
    const { title = '' } = card.content;
    const mime = await getFileMime(service, file, title);
    const size = isMedia(mime) ? 0 : await platform.getFileSize(file);
    if (!isMedia(mime) && !hasPlayContentFeature) {
      if (leaveOut(card)) notifications.showWarning(intl.t('service_play_content.file_support_error_notification'));
      return;
    }
    if (size > maxFileSize) {
      logger.warn('file too big', { size });
      if (leaveOut(card)) isAnyTooLarge = true;
      return;
    }
    const hash = await platform.getFileHash(file);
    if (isMedia(mime)) {
      const video = Video.newFile({ file, mime, originalHash: hash, originalMime: mime, title });
      if (replace(service, target, card, [video])) video.updateVideoMetadata(platform);
      return;
    }
    const read = async () => ({ ...(await platform.getFileData(file)), hash, mime, title });
    const conversion = convert(service, target, card, room, read);
    // The backend converts presentations, which can take minutes. The next files don't wait for that.
    if (isPresentation(mime)) conversions.push(conversion);
    else if (!(await conversion)) unsupported.push(title);
  }

  await sideBySide(
    cards,
    async (card, index) => {
      if (!target.queue.videos.includes(card) || isGone(service, target)) return;
      try {
        await process(card, files[index]!);
      } catch (error) {
        logger.warn('a file cannot be read', { error });
        fail(service, target, card);
      }
    },
    FILES_AT_ONCE,
  );
  if (isAnyTooLarge) {
    const words = { files: files.length, platform: platform.wrapper };
    notifications.showWarning(intl.t('service_play_content.large_files_error_notification_icu', words));
  }
  // The card of such a file only asks to try again, and a tile doesn't even name the file.
  if (!isGone(service, target)) warnOfUnsupported(service, unsupported);
  await Promise.all(conversions);
}

/** Adds the content of a saved playlist. A card with the playlist's name holds the place until the playlist is read. */
export async function addPlaylist(service: PlayContentService, target: Target, playlist: VideoPlaylist) {
  const { cloud, platform, socket } = service;
  const [card] = addCards(service, target, [playlist.name]);
  if (!card) return;
  await usePlaylist(service, playlist, (videos) => {
    if (!replace(service, target, card, videos)) return;
    // The next display request sends the pictures of links that come only after it.
    socket.pendingUrlUpdatePromises.push(Video.updateUrlMetadata(videos, cloud));
    Video.updateVideoMetadata(videos, platform);
  });
}
