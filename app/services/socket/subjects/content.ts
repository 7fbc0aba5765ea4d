import type { VideoType } from '../../../lib/enums/index.ts';
import type Room from '../index.ts';
import { playQueue, type PlayOptions, type QueueItem } from '../queue.ts';
import { keptField } from '../subject.ts';
import type { DisplayRecord } from './displays.ts';

type Screens = number[] | undefined;

/** An item of a playing queue that this client serves to the box. */
export type ServedFile = { displayId: string } & ({ type: 'local'; file: unknown } | { type: 'image'; url: string });

/** Videos, pictures and documents on the displays. */
export const state = {
  /** By the item's id. */
  videoFiles: keptField<Record<string, ServedFile>>({}),
  /** Link previews that are still being fetched for a queue that is about to play. */
  pendingUrlUpdatePromises: keptField<Promise<unknown>[]>([]),
};

/** Forgets the pictures of displays that have gone. */
export function dropVideoFiles(room: Room, displays: DisplayRecord[]) {
  const entries = Object.entries(room.videoFiles);
  const remaining = entries.filter(
    ([, file]) => file.type === 'local' || displays.some(({ id }) => id === file.displayId),
  );
  const numDeleted = entries.length - remaining.length;
  if (numDeleted === 0) return;
  room.videoFiles = Object.fromEntries(remaining);
  room.logger.info('video files cleaned up', { numDeleted, remaining: remaining.length });
}

export const getters = {
  canPlayLocalFiles: (room: Room) =>
    room.hasLocalVideoFeature && (room.platform.canOpenPorts || room.hasLocalVideoWebsocketsFeature),
  /** The most items that the queue of a display may hold. */
  videoLimit: (room: Room) => (room.hasPlayContentFeature ? 200 : 50),
};

export const methods = {
  displayVideoType: async (room: Room, type: VideoType, screens?: Screens) => {
    await room.readyFor(screens);
    return room.request('display_video', { screens, type, version: 2 });
  },
  displayVideoQueue: (room: Room, items: QueueItem[], position?: number, screens?: Screens, options?: PlayOptions) =>
    playQueue(room, items, position, screens, options),

  pauseVideo: (room: Room, display_id: string) => room.request('video_pause', { display_id }),
  resumeVideo: (room: Room, display_id: string) => room.request('video_play', { display_id }),
  previousVideo: (room: Room, display_id: string) => room.request('video_previous', { display_id }),
  nextVideo: (room: Room, display_id: string) => room.request('video_next', { display_id }),
  seekVideo: (room: Room, position: number, display_id: string) => room.request('video_seek', { display_id, position }),
  subtitlesVideo: (room: Room, subtitles: boolean, display_id: string) =>
    room.request('video_subtitles', { display_id, subtitles }),

  moveVideo: (room: Room, display_id: string, to_index: number, video_id: string) =>
    room.request('video_move', { display_id, to_index, video_id }),
  removeVideo: (room: Room, display_id: string, video_id: string) =>
    room.request('video_remove', { display_id, video_id }),
  selectVideo: (room: Room, display_id: string, video_id: string) =>
    room.request('video_select', { display_id, video_id }),
  getVideoPreview: (room: Room, display_id: string) => room.request('video_get_preview', { display_id }),
};
