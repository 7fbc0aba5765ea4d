import { sideBySide } from '../../lib/util/sideBySide.ts';
import type SocketService from './index.ts';
import type { ServedFile } from './subjects/content.ts';

/**
 * The pictures of a queue are sent in groups of about this many bytes: the first group with the request, and the others
 * when the display has started.
 */
const CHUNK_BYTES = 524_288;

export interface QueueItem {
  id: string;
  isPlayable: boolean;
  content: { type: string; status?: string; file?: unknown; url?: string; thumbnailDataUrl?: string | null };
  socketVideo(withThumbnails: boolean, thumbnailsLater: boolean): Promise<QueueEntry>;
}

/** An item of the queue of content that a display plays, in the form in which the client sends it to the box. */
interface QueueEntry {
  id: string;
  type: string;
  url: string;
  thumbnail_url?: string;
}

interface ChunkEntry {
  id: string;
  url?: string;
  thumbnail_url?: string;
}

export interface PlayOptions {
  playlistId?: string;
  wellnessData?: { id: string; type: 'headspace' };
}

/** Packs pictures into groups to send one after the other. */
function pack(pictures: ChunkEntry[]) {
  const chunks: ChunkEntry[][] = [];
  let size = CHUNK_BYTES;
  for (const picture of pictures) {
    size += (picture.url ?? picture.thumbnail_url ?? '').length;
    if (size >= CHUNK_BYTES) {
      chunks.push([]);
      size = 0;
    }
    chunks.at(-1)?.push(picture);
  }
  return chunks;
}

/**
 * Once a picture doesn't fit into the first request, takes its data and that of all later pictures out of `queue`.
 * Returns the data in groups to send later.
 */
export function moveIntoChunks(queue: QueueEntry[]) {
  const pictures = queue.filter(({ type }) => type === 'image');
  let size = 0;
  const first = pictures.findIndex(({ url }) => (size += url.length) > CHUNK_BYTES);
  const later = first < 0 ? [] : pictures.slice(first);
  const chunks = pack(later.map(({ id, thumbnail_url, url }) => ({ id, thumbnail_url, url })));
  for (const entry of later) entry.url = '';
  return chunks;
}

function linkThumbnailChunks(items: QueueItem[]) {
  const links = items.filter(({ content }) => content.type === 'url' && content.thumbnailDataUrl);
  return pack(links.map(({ content, id }) => ({ id, thumbnail_url: content.thumbnailDataUrl! })));
}

function servedFiles(items: QueueItem[], displayId: string) {
  const entries = items.flatMap(({ content, id }): [string, ServedFile][] => {
    if (content.status !== 'ready') return [];
    if (content.type === 'local') return [[id, { displayId, file: content.file, type: 'local' }]];
    return content.type === 'image' ? [[id, { displayId, type: 'image', url: content.url ?? '' }]] : [];
  });
  return Object.fromEntries(entries);
}

/**
 * Plays items on a display. The request has the first pictures, and the box gets all others once the display has started.
 * Resolves when it has got them.
 */
export async function playQueue(
  socket: SocketService,
  items: QueueItem[],
  position = 0,
  screens?: number[],
  { playlistId, wellnessData }: PlayOptions = {},
) {
  const previews = socket.pendingUrlUpdatePromises.splice(0);
  const withThumbnails = socket.hasVideoHeadersFeature;
  const thumbnailsLater = socket.hasBackfillThumbnailsFeature && previews.length > 0;
  const queue = await sideBySide(
    items.filter(({ isPlayable }) => isPlayable),
    (item) => item.socketVideo(withThumbnails, thumbnailsLater),
  );

  await socket.readyFor(screens);
  const chunks = moveIntoChunks(queue);
  const reply = await socket.framedSend({
    eventName: 'display_video',
    requestData: {
      playlist_id: playlistId,
      queue,
      queue_backfill_chunks_remaining: chunks.length,
      queue_position: position,
      screens,
      version: socket.hasPlayContentFeature ? 5 : 4,
      wellness: wellnessData,
    },
  });
  const displayId = String(reply.display_id);
  socket.videoFiles = { ...socket.videoFiles, ...servedFiles(items, displayId) };
  await socket.waitForVideoDisplayProperty(displayId, ({ data }) => data.initialised === true, 'displayNotInitialised');

  const backfill = async (type: 'full' | 'partial', parts: ChunkEntry[][]) => {
    for (const chunk of parts) {
      await socket.framedSend({
        eventName: 'video_backfill_queue',
        requestData: { chunk, display_id: displayId, type },
      });
    }
  };
  try {
    await backfill('full', chunks);
  } catch (error) {
    if (socket.getVideoDisplay(displayId)) throw error;
    socket.logger.info('the display was stopped before it had all pictures', { error });
    return reply;
  }
  if (thumbnailsLater) {
    void Promise.allSettled(previews)
      .then(() => backfill('partial', linkThumbnailChunks(items)))
      .catch((error: unknown) => socket.logger.warn('failed to backfill url thumbnails', { error }));
  }
  return reply;
}
