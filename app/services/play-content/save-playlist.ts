import type Video from '../../lib/content-item/index.ts';
import { filesOf } from '../../lib/content-item/playlist-item.ts';
import { sideBySide } from '../../lib/util/sideBySide.ts';
import { storePlaylist, type PlaylistEntry } from '../../models/video-playlist.ts';
import type VideoPlaylist from '../../models/video-playlist.ts';
import type ContentQueue from './content-queue.ts';
import type PlayContentService from './index.ts';
import OpenPlaylist from './open-playlist.ts';

interface Wish {
  queue: ContentQueue;
  /** The items of the queue that a playlist can keep. */
  videos: readonly Video[];
  /** The name that the user has typed. An open playlist keeps its own name. */
  name: string;
  /** Runs each time when one more item is ready to be stored. */
  onProgress: () => unknown;
}

interface Item {
  entry: PlaylistEntry;
  video: Video;
}

interface Saved {
  playlist: VideoPlaylist;
  items: readonly Item[];
}

/**
 * Saves items of a queue as a playlist, and tells the user about it. This goes on when the user closes the dialog or
 * leaves the screen. Resolves with null if the playlist wasn't saved.
 *
 * - Items that can't be saved are left out. If none can be saved, the playlist that has this name stays as it is.
 * - An open playlist keeps its name, and what the queue panel doesn't show.
 * - Nothing is saved once the user has signed out.
 */
export function savePlaylist(service: PlayContentService, wish: Wish) {
  return service.filesInUse.during(wish.videos.flatMap(filesOf), () => save(service, wish));
}

async function save(service: PlayContentService, wish: Wish): Promise<Saved | null> {
  const { mainQueue } = service;
  const open = wish.queue instanceof OpenPlaylist ? wish.queue : null;
  const items = await prepare(service, wish);
  // The user has signed out meanwhile. Don't save the playlist, because the next user would get it.
  if (service.mainQueue !== mainQueue) return null;
  const isWhole = items.length === wish.videos.length;
  if (!isWhole && items.length === 0) {
    tellFailure(service, { isNew: false });
    return null;
  }
  const entries = [...items.map(({ entry }) => entry), ...(open?.hidden ?? [])];
  const playlist = await storeAndTell(service, open?.record.name ?? wish.name, entries, { isWhole });
  if (!playlist) return null;
  open?.saved(
    playlist,
    items.map(({ video }) => video),
  );
  return { items, playlist };
}

/** Resolves with the items that can be saved. A file that couldn't be converted can't, nor a picture on a full disk. */
async function prepare(service: PlayContentService, { onProgress, videos }: Wish) {
  const clientId = await service.currentUser.registeredClientId();
  const prepared = await sideBySide(videos, async (video): Promise<Item[]> => {
    try {
      const entry = await video.playlistItem(service.platform, service, clientId);
      return entry ? [{ entry, video }] : [];
    } catch (error) {
      service.logger.error('error while creating playlist item', { error });
      return [];
    } finally {
      onProgress();
    }
  });
  return prepared.flat();
}

/** Opens the saved playlist in the place of the main queue, unless the queue has items that the playlist lacks. */
export function openSaved(service: PlayContentService, queue: ContentQueue, { items, playlist }: Saved) {
  if (queue !== service.mainQueue) return;
  if (!queue.videos.every((video) => items.some((item) => item.video === video))) return;
  const opened = new OpenPlaylist(service, playlist);
  opened.show(queue.videos);
  opened.saved(playlist, queue.videos);
  service.openPlaylist = opened;
  queue.change([]);
}

/** Creates an empty playlist, and tells the user about it. Resolves with null if this has failed. */
export const createPlaylist = (service: PlayContentService, name: string) =>
  storeAndTell(service, name, [], { isNew: true });

async function storeAndTell(
  service: PlayContentService,
  name: string,
  entries: PlaylistEntry[],
  { isNew = false, isWhole = true },
) {
  const { intl, logger, notifications } = service;
  try {
    const playlist = await storePlaylist(service, name, entries);
    if (isWhole) {
      const text = intl.t('route_direct_video_playlist_dialog.playlist_updated_notification_icu', { isNew });
      notifications.show('check', text);
    } else {
      notifications.showWarning(intl.t('route_direct_video_playlist_dialog.playlist_incomplete_notification'));
    }
    return playlist;
  } catch (error) {
    logger.warn(isNew ? 'error while creating' : 'error while saving', { error });
    tellFailure(service, { isNew });
    return null;
  }
}

function tellFailure({ intl, notifications }: PlayContentService, wish: { isNew: boolean }) {
  const text = intl.t('route_direct_video_playlist_dialog.playlist_updated_error_notification_icu', wish);
  notifications.showWarning(text);
}
