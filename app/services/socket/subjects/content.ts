import type { VideoType } from '../../../lib/enums/index.ts';
import type SocketService from '../index.ts';
import type { PlayOptions, QueueItem } from '../display-video.ts';
import { keptField } from '../subject.ts';
import type { DisplayRecord } from './displays.ts';

type Screens = number[] | undefined;

/** A sound or video that this client sends to the box, or a picture for the client's own preview of a display. */
export type ServedFile = { displayId: string } & ({ type: 'local'; file: unknown } | { type: 'image'; url: string });

/** Content that users play on the room's screens, such as videos and pictures. */
export const state = {
  /**
   * The sounds and videos that this client sends to the box, and the pictures for its own previews of displays. The
   * keys are the ids of their items in the queue.
   */
  videoFiles: keptField<Record<string, ServedFile>>({}),
  /**
   * The requests that ask the backend for the titles and pictures of the links in a queue. Newer boxes start to play
   * the queue at once, and get these pictures when all the requests have ended.
   */
  pendingUrlUpdatePromises: keptField<Promise<unknown>[]>([]),
};

/** Forgets the pictures of displays that no longer exist. */
export function dropVideoFiles(socket: SocketService, displays: DisplayRecord[]) {
  const entries = Object.entries(socket.videoFiles);
  const remaining = entries.filter(
    ([, file]) => file.type === 'local' || displays.some(({ id }) => id === file.displayId),
  );
  const numDeleted = entries.length - remaining.length;
  if (numDeleted === 0) return;
  socket.videoFiles = Object.fromEntries(remaining);
  socket.logger.info('video files cleaned up', { numDeleted, remaining: remaining.length });
}

export const getters = {
  canPlayLocalFiles: (socket: SocketService) =>
    socket.hasLocalVideoFeature && (socket.platform.canOpenPorts || socket.hasLocalVideoWebsocketsFeature),
  /** The most items that a queue may hold. */
  videoLimit: (socket: SocketService) => (socket.hasPlayContentFeature ? 200 : 50),
};

export const methods = {
  displayVideoType: async (socket: SocketService, type: VideoType, screens?: Screens) => {
    await socket.readyFor(screens);
    return socket.request('display_video', { screens, type, version: 2 });
  },
  displayVideoQueue: async (
    socket: SocketService,
    items: QueueItem[],
    position?: number,
    screens?: Screens,
    options?: PlayOptions,
  ) => {
    const { playQueue } = await import('../display-video.ts');
    return playQueue(socket, items, position, screens, options);
  },

  pauseVideo: (socket: SocketService, display_id: string) => socket.request('video_pause', { display_id }),
  resumeVideo: (socket: SocketService, display_id: string) => socket.request('video_play', { display_id }),
  previousVideo: (socket: SocketService, display_id: string) => socket.request('video_previous', { display_id }),
  nextVideo: (socket: SocketService, display_id: string) => socket.request('video_next', { display_id }),
  seekVideo: (socket: SocketService, position: number, display_id: string) =>
    socket.request('video_seek', { display_id, position }),
  subtitlesVideo: (socket: SocketService, subtitles: boolean, display_id: string) =>
    socket.request('video_subtitles', { display_id, subtitles }),

  moveVideo: (socket: SocketService, display_id: string, to_index: number, video_id: string) =>
    socket.request('video_move', { display_id, to_index, video_id }),
  removeVideo: (socket: SocketService, display_id: string, video_id: string) =>
    socket.request('video_remove', { display_id, video_id }),
  selectVideo: (socket: SocketService, display_id: string, video_id: string) =>
    socket.request('video_select', { display_id, video_id }),
  getVideoPreview: (socket: SocketService, display_id: string) => socket.request('video_get_preview', { display_id }),
};
