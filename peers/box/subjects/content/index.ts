/*
 * Plays queues of films and pictures on displays and lets clients control them. Each queue has a
 * `Player`, kept by the id of its display; requests look it up, act on it or its queue, and have
 * it refresh. The display page gets the items through the routes at the end, which read them from
 * that same player. Players are closed once their display has gone.
 */
import { displayOf, ownDisplay, showOn } from '../../displays.ts';
import type { Room } from '../../room.ts';
import { perRoom, type Exchange, type Kinds, type Subject } from '../../subject.ts';
import { Refusal, type Call, type Display } from '../../types.ts';
import type { Box } from '../../index.ts';
import { Player, type LocalVideos } from './player.ts';
import { Queue, type Entry } from './queue.ts';

declare module '../../room.ts' {
  interface State {
    /** Small pictures of the items in the queues, by display and item. */
    thumbnail_urls: Record<string, Record<string, string>>;
  }
}

/** The players of a room, by display. */
export const playersOf = perRoom(() => new Map<string, Player>());

/** Whether browsers send films from the user's disk over WebRTC or over WebSockets. */
export const localVideos = perRoom((): LocalVideos => ({ way: 'webrtc' }));

/**
 * Displays of an external video library have no player, so requests to control a queue are refused
 * for them.
 */
function playerOf(room: Room, display: Display) {
  const player = playersOf(room).get(display.id);
  if (!player) throw new Refusal('parameters', { remark: 'this display plays no queue' });
  return player;
}

function displayVideo(room: Room, call: Call) {
  const { data } = call;
  if (data.type !== undefined) {
    // A request with a `type` is for an external video library, which chooses the films itself.
    const display = showOn(room, call, 'video', {
      clickview_name: null,
      initialised: true,
      playing: false,
      ready: true,
    });
    return { display_id: display.id };
  }
  // Without these fields, the queue starts at its first item and expects no further chunks.
  const chunks = Number(data.queue_backfill_chunks_remaining ?? 0);
  const queue = new Queue(data.queue as Entry[], Number(data.queue_position ?? 0), chunks);
  const { playlist_id, wellness } = data;
  const { id: session_id } = call.device;
  // Stands before the player, which needs the display and is stored under its id. `ready` starts
  // as false here, while a library's display, for which the box loads nothing, starts as true.
  const display = showOn(room, call, 'video', { ...queue.describe(), playlist_id, ready: false, session_id, wellness });
  const player = new Player(room, display, queue, localVideos(room));
  // Must come before `tellThumbnails`, which goes through this map.
  playersOf(room).set(display.id, player);
  player.refresh();
  tellThumbnails(room);
  call.afterReply(() => {
    // Clients can send the remaining pictures only when the display is initialised.
    room.change(display, { initialised: true });
    void player.load();
  });
  return { display_id: display.id };
}

/**
 * Builds the whole record anew from the players that exist, so a display whose player has gone
 * drops out the next time this runs.
 */
function tellThumbnails(room: Room) {
  const entries = [...playersOf(room)].map(([id, { queue }]) => [id, queue.thumbnails] as const);
  room.set({ thumbnail_urls: Object.fromEntries(entries) });
}

/**
 * Adds a chunk that `display_video` announced but didn't contain. The thumbnails of all queues go
 * out again only when the chunk brought new ones.
 */
function backfill(room: Room, call: Call) {
  const player = playerOf(room, ownDisplay(room, call));
  const hasNewPreviews = player.queue.fill(call.data.type as string, call.data.chunk as Entry[]);
  player.refresh();
  if (hasNewPreviews) tellThumbnails(room);
}

/**
 * Closes players without a display: with players for A and B but only B on display, A's is removed
 * and closed. A Map allows deleting entries while it is iterated.
 */
const forget = (room: Room) => {
  for (const [id, player] of playersOf(room)) {
    if (room.displays.some((display) => display.id === id)) continue;
    playersOf(room).delete(id);
    player.close();
  }
};

const DISPLAY: Kinds = { display_id: 'string' };

/** Defines a request that controls the player of a display. */
const steers = (act: (player: Player, data: Call['data']) => void, fields: Kinds = {}) => ({
  must: { ...DISPLAY, ...fields },
  answer: (room: Room, call: Call) => act(playerOf(room, ownDisplay(room, call)), call.data),
});

/** Defines a request that puts another item of the queue on the display. */
const turns = (placeOf: (queue: Queue, data: Call['data']) => number, fields: Kinds = {}) => ({
  must: { ...DISPLAY, ...fields },
  answer: (room: Room, call: Call) => {
    const player = playerOf(room, ownDisplay(room, call));
    player.turnTo(placeOf(player.queue, call.data));
    // The new place in the queue is set before the reply, but loading waits until after it, so a
    // slow film doesn't hold up the client.
    call.afterReply(() => void player.load());
  },
});

/**
 * Defines a request that edits the queue. It refreshes the player after each edit, so the
 * functions passed in only have to change the queue. Unlike `turns`, it loads nothing.
 */
const changes = (change: (queue: Queue, data: Call['data']) => void, fields: Kinds) =>
  steers((player, data) => {
    change(player.queue, data);
    player.refresh();
  }, fields);

/** Sends an item to the display page: a picture, or the part of a film that the page asks for. */
async function serve({ room }: Box, { params, request, response }: Exchange) {
  const player = playersOf(room).get(params.display ?? '');
  const entry = player?.queue.find(params.item ?? '');
  // Splits 'data:image/png;base64,AAAA' into 'image/png' and 'AAAA'. A link doesn't match and
  // leaves both undefined. Pictures in this form are served for any item in the queue, not just
  // for the current one.
  const [, type, data] = /^data:([\w/]+);base64,(.+)$/s.exec(entry?.url ?? '') ?? [];
  if (type && data) {
    response.writeHead(200, { 'Content-Type': type }).end(Buffer.from(data, 'base64'));
    return;
  }
  // What remains must be a film, and the player has one `film` at a time. So other items get 404,
  // as do unknown displays and items.
  if (!player?.film || entry !== player.current) return void response.writeHead(404).end();
  // The page's wish for a range goes on unchanged, and the status comes back with the film: 206
  // for a part, or 200 if the source sends everything.
  const { body, headers, status } = await player.film(request.headers.range);
  const names = ['accept-ranges', 'content-length', 'content-range'];
  // Leaves out headers that the source didn't send, because `writeHead` throws on undefined
  // values.
  const known = names.flatMap((name) => (headers[name] === undefined ? [] : [[name, headers[name]]]));
  response.writeHead(status, Object.fromEntries(known));
  // `pipe` doesn't pass errors on. Without this handler, a source that breaks off would raise an
  // uncaught error; now the page sees its transfer end early.
  body.on('error', () => response.destroy()).pipe(response);
  // Stop reading the film: the page has enough of it, or wants another part.
  response.on('close', () => body.destroy());
  // 'close' follows a complete response as well as a broken connection, so this wait ends in both
  // cases.
  await new Promise((resolve) => response.on('close', resolve));
}

/** Plays the links, pictures and videos that a client sends as a queue. */
export default {
  state: () => ({ thumbnail_urls: {} }),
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
      must: { ...DISPLAY, chunk: 'list', type: 'string' },
      versions: [1, 2],
      answer: backfill,
    },
    video_play: steers((player) => player.play(true)),
    video_pause: steers((player) => player.play(false)),
    video_seek: steers((player, { position }) => player.seek(Number(position)), { position: 'number' }),
    video_next: turns(({ position }) => position + 1),
    video_previous: turns(({ position }) => position - 1),
    video_select: turns((queue, { video_id }) => queue.indexOf(video_id), { video_id: 'string' }),
    video_move: changes((queue, { to_index, video_id }) => queue.move(video_id, Number(to_index)), {
      to_index: 'number',
      video_id: 'string',
    }),
    video_remove: changes((queue, { video_id }) => queue.remove(video_id), { video_id: 'string' }),
    video_subtitles: {
      must: { ...DISPLAY, subtitles: 'boolean' },
      answer: (room, call) => room.change(ownDisplay(room, call), { subtitles: call.data.subtitles }),
    },
    video_get_preview: {
      must: DISPLAY,
      answer: (room, call) => {
        const { type, url } = playerOf(room, displayOf(room, call)).current;
        // A film has no preview here, even if it is the current item.
        if (type !== 'image' || !url) throw new Refusal('parameters', { remark: 'no picture' });
        return { url };
      },
    },
  },
  web: {
    'GET content/:display/:item': serve,
    'GET subtitles/:display': ({ room }, { params, response }) => {
      // Undefined covers both a display without a player and a player without subtitles.
      const text = playersOf(room).get(params.display ?? '')?.subtitles;
      if (text === undefined) return void response.writeHead(404).end();
      response.writeHead(200, { 'Content-Type': 'text/vtt; charset=utf-8' }).end(text);
    },
  },
  onDisplays: forget,
  onEmpty: forget,
  // Changes the object in place, because `displayVideo` hands this same object to each player.
  onReset: (room) => void Object.assign(localVideos(room), { way: 'webrtc', wrongPort: undefined }),
} satisfies Subject;
