import { VideoSubTypes } from '../../lib/enums/index.ts';
import { blobToArrayBuffer } from '../../lib/util/blobToArrayBuffer.ts';
import { fetchWithTimeout } from '../../lib/util/fetchWithTimeout.ts';
import { inTime } from '../../lib/util/inTime.ts';
import { readBody } from '../../lib/util/readBody.ts';
import Video from '../../lib/content-item/index.ts';
import type { CloudItem } from '../cloud/operations/content.ts';
import { addCards, convert, isGone, replace, warn, warnOfUnsupported, type Target } from './adding.ts';
import type PlayContentService from './index.ts';
import { downloadedAs, isAudioOrVideo, isPresentation } from './kinds.ts';

/** The timeout for a download. It is long, because the cloud drive turns slides into a document before it answers. */
const TIMEOUT_MS = 60_000;
const PICTURE_TIMEOUT_MS = 5000;

type Headers = Record<string, string>;

const isConverted = (mime: string) =>
  mime === 'application/pdf' ||
  mime.startsWith('image') ||
  (isPresentation(downloadedAs(mime)) && downloadedAs(mime) !== mime);

/**
 * Adds a sound or video at once. The box itself fetches it from the drive, with the token that the client renews each time
 * when it plays something.
 */
function addMedia(service: PlayContentService, target: Target, card: Video, { name, thumbnail_url, url }: CloudItem) {
  const { cloud, drive, logger, socket } = service;
  const video = Video.newDefault();
  video.setUrl(url, name, drive.lastHeaders, VideoSubTypes.GOOGLE_DRIVE);
  if (!replace(service, target, card, [video]) || !thumbnail_url) return;
  const picture = inTime(video.updateThumbnailUrl(cloud, thumbnail_url), PICTURE_TIMEOUT_MS).catch((error: unknown) =>
    logger.warn('failed to get google drive item thumbnail', { error }),
  );
  // The next display request sends the picture if it comes only after it.
  socket.pendingUrlUpdatePromises.push(picture);
}

/** Resolves with false if the file can't be had. */
async function processCloudItem(
  service: PlayContentService,
  target: Target,
  card: Video,
  { mime, name: title, url }: CloudItem,
  headers: Headers,
  room: number,
) {
  const { logger, platform } = service;
  try {
    logger.info('fetching cloud item');
    const response = await fetchWithTimeout(url, { headers }, TIMEOUT_MS);
    if (!response.ok) throw new Error(`the drive answered with status ${response.status}`);
    const blob = await readBody(response, TIMEOUT_MS);
    logger.info('fetched cloud item, processing');
    const buffer = new Uint8Array(await blobToArrayBuffer(blob));
    const hash = await platform.getBlobHash(blob);
    const source = { blob, buffer, hash, mime: downloadedAs(mime ?? ''), title };
    void convert(service, target, card, room, () => Promise.resolve(source));
    return true;
  } catch (error) {
    logger.warn('error while processing cloud item', { error });
    // The user doesn't miss a file that they have removed meanwhile.
    return !replace(service, target, card, []);
  }
}

export async function processCloudItems(service: PlayContentService, target: Target, items: CloudItem[], room: number) {
  const files: CloudItem[] = [];
  const refused: string[] = [];
  const missing: string[] = [];
  for (const item of items) {
    if (item.type === 'folder') continue;
    const mime = item.mime ?? '';
    if (isConverted(mime) || isAudioOrVideo(mime)) files.push(item);
    else refused.push(item.name);
  }
  warnOfUnsupported(service, refused);
  const cards = addCards(
    service,
    target,
    files.map(({ name }) => name),
  );
  const downloads: [Video, CloudItem][] = [];
  for (const [index, card] of cards.entries()) {
    const file = files[index]!;
    if (isAudioOrVideo(file.mime ?? '')) addMedia(service, target, card, file);
    else downloads.push([card, file]);
  }
  if (downloads.length === 0) return;
  // The user may have opened the list of files hours ago.
  const headers = await service.drive.headers();
  for (const [card, file] of downloads) {
    if (isGone(service, target)) return;
    if (!target.queue.videos.includes(card)) continue; // the user has removed it
    if (!(await processCloudItem(service, target, card, file, headers, room))) missing.push(file.name);
  }
  warn(
    service,
    missing,
    'service_play_content.item_add_error_notification_icu',
    'service_play_content.items_add_error_notification_icu',
  );
}
