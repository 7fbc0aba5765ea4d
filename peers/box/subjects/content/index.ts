import { ownDisplay, showOn } from '../../displays.ts';
import type { Room } from '../../room.ts';
import { perRoom, type Subject } from '../../subject.ts';
import { Refusal, type Call, type Display } from '../../types.ts';
import { Queue, type Entry } from './queue.ts';

/** The queues that the displays of a room play, by display. */
export const queuesOf = perRoom(() => new Map<string, Queue>());

function queueOf(room: Room, display: Display) {
  const queue = queuesOf(room).get(display.id);
  if (!queue) throw new Refusal('parameters', { remark: 'this display plays no queue' });
  return queue;
}

const refresh = (room: Room, display: Display) => room.change(display, queueOf(room, display).describe());

function displayVideo(room: Room, call: Call) {
  const { data } = call;
  if (data.type !== undefined) {
    // The outside video library chooses what it plays.
    const display = showOn(room, call, 'video', {
      clickview_name: null,
      initialised: true,
      playing: false,
      ready: true,
    });
    return { display_id: display.id };
  }
  const chunks = Number(data.queue_backfill_chunks_remaining ?? 0);
  const queue = new Queue(data.queue as Entry[], Number(data.queue_position ?? 0), chunks);
  const { playlist_id, wellness } = data;
  const display = showOn(room, call, 'video', { ...queue.describe(), playlist_id, wellness });
  queuesOf(room).set(display.id, queue);
  // The pictures that follow need a display that has begun.
  call.afterReply(() => room.change(display, { initialised: true }));
  return { display_id: display.id };
}

function backfill(room: Room, call: Call) {
  const display = ownDisplay(room, call);
  queueOf(room, display).fill(call.data.type as string, call.data.chunk as Entry[]);
  refresh(room, display);
}

const forget = (room: Room) => {
  for (const id of queuesOf(room).keys()) {
    if (!room.displays.some((display) => display.id === id)) queuesOf(room).delete(id);
  }
};

/** Plays links, pictures and videos that clients gather. */
export default {
  requests: {
    display_video: {
      must: { version: 'number' },
      may: {
        playlist_id: 'string',
        queue: 'list',
        queue_backfill_chunks_remaining: 'number',
        queue_position: 'number',
        screens: 'list',
        type: 'string',
        wellness: 'record',
      },
      versions: [2, 7],
      oldVersions: [2, 2],
      answer: displayVideo,
    },
    video_backfill_queue: {
      must: { chunk: 'list', display_id: 'string', type: 'string' },
      versions: [1, 2],
      answer: backfill,
    },
  },
  web: {
    /** The display page gets each picture once, however often the state is pushed. */
    'GET content/:display/:item': (box, { params, response }) => {
      const entry = queuesOf(box.room)
        .get(params.display ?? '')
        ?.find(params.item ?? '');
      const [, type, data] = /^data:([\w/]+);base64,(.+)$/s.exec(entry?.url ?? '') ?? [];
      if (!type || !data) return void response.writeHead(404).end();
      response.writeHead(200, { 'Content-Type': type }).end(Buffer.from(data, 'base64'));
    },
  },
  onDisplays: forget,
  onEmpty: (room) => queuesOf(room).clear(),
} satisfies Subject;
