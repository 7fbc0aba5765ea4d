import { VideoSubTypes } from '../../lib/enums/index.ts';
import { blobToArrayBuffer } from '../../lib/util/blobToArrayBuffer.ts';
import { fetchWithTimeout } from '../../lib/util/fetchWithTimeout.ts';
import { inTime } from '../../lib/util/inTime.ts';
import { readBody } from '../../lib/util/readBody.ts';
import Video from '../../lib/content-item/index.ts';
import type { CloudItem } from '../cloud/operations/content.ts';
import { append, convert, isFull, isGone, replace, type Target } from './adding.ts';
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

/** Adds a sound or video without downloading it, because the box itself fetches it from the drive. */
async function addMedia(
  { cloud, logger }: PlayContentService,
  target: Target,
  { name, thumbnail_url, url }: CloudItem,
  headers: Headers,
) {
  const video = Video.newDefault();
  video.setUrl(url, name, headers, VideoSubTypes.GOOGLE_DRIVE);
  try {
    if (thumbnail_url) await inTime(video.updateThumbnailUrl(cloud, thumbnail_url), PICTURE_TIMEOUT_MS);
  } catch (error) {
    logger.warn('failed to get google drive item thumbnail', { error });
  }
  append(target, video);
}

async function processCloudItem(
  service: PlayContentService,
  target: Target,
  item: CloudItem,
  headers: Headers,
  room: number,
) {
  const { intl, logger, notifications, platform } = service;
  const { name: title, url } = item;
  const placeholder = new Video({ type: 'image', status: 'processing', title });
  append(target, placeholder);
  try {
    logger.info('fetching cloud item');
    const blob = await readBody(await fetchWithTimeout(url, { headers }, TIMEOUT_MS), TIMEOUT_MS);
    logger.info('fetched cloud item, processing');
    const buffer = new Uint8Array(await blobToArrayBuffer(blob));
    const hash = await platform.getBlobHash(blob);
    const source = { blob, buffer, hash, mime: downloadedAs(item.mime ?? ''), title };
    void convert(service, target, placeholder, room, () => Promise.resolve(source));
  } catch (error) {
    logger.warn('error while processing cloud item', { error });
    if (!replace(service, target, placeholder, [])) return;
    notifications.showWarning(intl.t('service_play_content.item_add_error_notification_icu', { item: title }));
  }
}

export async function processCloudItems(service: PlayContentService, target: Target, items: CloudItem[], room: number) {
  const { drive, intl, notifications } = service;
  // The user may have opened the list of files hours ago.
  const headers = await drive.headers();
  for (const item of items) {
    if (isGone(service, target)) return;
    if (isFull(target)) {
      service.displayQueueLimitWarning(target.limit);
      return;
    }
    const mime = item.mime ?? '';
    if (item.type === 'folder') continue;
    if (isConverted(mime)) await processCloudItem(service, target, item, headers, room);
    else if (isAudioOrVideo(mime)) await addMedia(service, target, item, headers);
    else {
      const text = intl.t('service_play_content.item_support_error_notification_icu', { item: item.name });
      notifications.showWarning(text);
    }
  }
}
