/*
 * Handles the requests that control streams after they have begun, and passes `display_stream` on
 * to start them. Hiding and moving share `place`, which checks permission, clears the screens and
 * announces the result. WebRTC messages go from the streaming device to the receiver of its
 * display, whose frames end up in `room.pictures`. The preview route reads those same pictures, so
 * a presenter can watch a stream that takes up no screen.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { displayOf, ownDisplay, takes } from '../../displays.ts';
import type { Box } from '../../index.ts';
import { mayShow } from '../../permissions.ts';
import { toPng } from '../../picture.ts';
import type { Room } from '../../room.ts';
import type { Exchange, Kinds, Subject } from '../../subject.ts';
import { Refusal, type Call, type Display } from '../../types.ts';
import { displayStream } from './sharing.ts';
import { freeze, hibernate, previewUrl, receiverFor } from './streams.ts';

/** Moves, shows or hides a display. When it is visible, other displays on its screens end. */
function place(room: Room, call: Call, change: (display: Display) => Partial<Display>) {
  const display = ownDisplay(room, call);
  // Works on merged copies, so a refusal below leaves the display unchanged. What `change` doesn't
  // return keeps its present value.
  const { data, screens } = { ...display, ...change(display) };
  if (!data.hidden && !mayShow(room, call.device, screens)) throw new Refusal('permission');
  // The display must not be among the candidates, or clearing its own screens could end it.
  const others = room.visibleDisplays.filter((other) => other !== display);
  const ended = data.hidden ? [] : room.clear(screens, others);
  Object.assign(display, { data, screens });
  room.pushDisplays(ended);
  // Takes the same step as a new frame does, because a stream without movement may not send one
  // soon.
  room.onPicture(display.id);
}

function hide(room: Room, call: Call) {
  const hidden = call.data.hidden === true;
  // The preview address exists only while the display is hidden; showing it again sets the address
  // to undefined.
  place(room, call, ({ data, id }) => ({
    data: { ...data, hidden, preview_url: hidden ? previewUrl(room, id) : undefined },
  }));
}

function move(room: Room, call: Call) {
  const slot = Number(call.data.destination_slot);
  // Also refuses text that isn't a number, since NaN is not among the positions.
  if (!room.positions.includes(slot)) throw new Refusal('parameters');
  // The one slot replaces all screens that the display had before.
  place(room, call, () => ({ screens: [slot] }));
}

/**
 * Pauses or resumes a stream. The client may ask for a delay, so that its own window or menu isn't in the paused
 * picture.
 */
function pause(room: Room, call: Call) {
  const display = ownDisplay(room, call);
  const frozen = call.data.freeze === true;
  const delay = Number(call.data.delay) || 0;
  // The delay is in milliseconds. The display may end in the meantime, which is why `freeze` first
  // looks whether the room still has it.
  if (delay > 0) setTimeout(() => freeze(room, display, frozen), delay);
  else freeze(room, display, frozen);
}

async function signal(room: Room, call: Call) {
  const display = displayOf(room, call);
  // Only the device whose screen is shown may negotiate the connection, not the presenter who
  // started it for that device.
  if (room.streamerOf(display) !== call.device.id) throw new Refusal('permission');
  const data = call.data.data as { type?: string };
  // When a client plays a film from the user's disk, the receiver exists already and waits for the offer.
  const waiting = display.type === 'video' ? room.receivers.get(display.id) : undefined;
  // An `sdp` message counts as an offer. If another message came first, its receiver has no offer
  // yet and is used again; if it has one, `receiverFor` closes it and creates a new one.
  await (waiting ?? receiverFor(room, display, data.type === 'sdp')).handle(data);
}

const PREVIEW_WIDTH = 640;
const PREVIEW_PAUSE_MS = 250;

/** Shows a hidden stream to a presenter, as a picture that is sent again and again. */
async function preview({ room }: Box, { params: { id = '' }, response }: Exchange) {
  const part = 'picture';
  response.writeHead(200, { 'Content-Type': `multipart/x-mixed-replace; boundary=${part}` });
  // Ends when the viewer disconnects or the display is gone. Without the first condition, the loop
  // would go on for a closed window as long as the stream lasts.
  while (!response.destroyed && room.displays.some((display) => display.id === id)) {
    const picture = room.pictures.get(id);
    if (picture) {
      response.write(`--${part}\r\nContent-Type: image/png\r\n\r\n`);
      // Each part replaces the one before in the viewer. With the pause of 250 ms and the time for
      // the conversion, that makes at most four pictures a second.
      response.write(await toPng(picture, PREVIEW_WIDTH));
      response.write('\r\n');
    }
    await wait(PREVIEW_PAUSE_MS);
  }
  response.end();
}

const DISPLAY: Kinds = { display_id: 'string' };

export default {
  requests: {
    display_stream: {
      must: { id: 'string', version: 'number' },
      may: { hidden: 'boolean', mute: 'boolean', screens: 'list', source: 'string', stream: 'string' },
      versions: [1, 4],
      oldVersions: [1, 1],
      answer: displayStream,
    },
    webrtc_message: { must: { ...DISPLAY, data: 'record' }, versions: [1, 1], oldVersions: [], answer: signal },
    stream_network_stats: { must: { ...DISPLAY, stats: 'record' }, versions: [1, 2], answer: () => {} },
    stream_stats_subscribe: {
      must: DISPLAY,
      versions: [1, 1],
      // `tellStatistics` sends a display's figures to the devices that have its id in `follows`.
      answer: (room, call) => void call.device.follows.add(displayOf(room, call).id),
    },
    stream_stats_unsubscribe: {
      must: DISPLAY,
      // Uses the id without looking for the display, so it also works after the display has ended.
      answer: (_room, { data, device }) => void device.follows.delete(String(data.display_id)),
    },
    stream_freeze: { must: { ...DISPLAY, delay: 'number', freeze: 'boolean' }, versions: [1, 1], answer: pause },
    stream_hibernate: {
      must: DISPLAY,
      versions: [1, 1],
      answer: (room, call) => hibernate(room, ownDisplay(room, call)),
    },
    stream_hide: { must: { ...DISPLAY, hidden: 'boolean' }, versions: [1, 1], answer: hide },
    stream_move: { must: { ...DISPLAY, destination_slot: 'number' }, versions: [1, 1], answer: move },
    stream_smoothness: { must: { ...DISPLAY, smoothness: 'number' }, versions: [1, 1], answer: takes('smoothness') },
    set_stream_source: { must: { ...DISPLAY, source: 'string' }, versions: [1, 1], answer: takes('source') },
  },
  web: {
    'GET preview/:id': preview,
  },
} satisfies Subject;
