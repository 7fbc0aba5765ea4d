/*
 * Acts on a single display that already exists: its values, its place, its picture and the
 * messages that set up its stream. Whatever changes a display finds it through ownDisplay, which
 * adds a permission check to displayOf; signal instead accepts only the streaming device. Simple
 * values go straight to room.change, while hiding and moving share place, which frees the screens
 * first.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { mayShow, mayStop } from '../permissions.ts';
import { toPng } from '../picture.ts';
import type { Room } from '../room.ts';
import { freeze, hibernate, previewUrl, receiverFor } from '../streams.ts';
import { Refusal, type Call, type Display, type Handlers } from '../types.ts';

function displayOf(room: Room, { data }: Call): Display {
  const display = room.displays.find(({ id }) => id === data.display_id);
  if (!display) throw new Refusal('parameters');
  return display;
}

/** One that the asker may steer. */
function ownDisplay(room: Room, call: Call) {
  const display = displayOf(room, call);
  if (!mayStop(room, call.device, display)) throw new Refusal('permission');
  return display;
}

/** The quickest form of most wishes: the display takes over a value that the request names. */
const takes = (key: string) => (room: Room, call: Call) =>
  room.change(ownDisplay(room, call), { [key]: call.data[key] });

/** Changes where or whether a display is seen. What people see has its screens for itself. */
function place(room: Room, call: Call, change: (display: Display) => Partial<Display>) {
  const display = ownDisplay(room, call);
  // The change goes into a copy, so the check below judges the future place, and a refusal leaves
  // the display untouched.
  const { data, screens } = { ...display, ...change(display) };
  if (!data.hidden && !mayShow(room, call.device, screens)) throw new Refusal('permission');
  // Without this filter, clear would also take the screens from the display itself and end it if
  // it moved to where it already is.
  const others = room.visibleDisplays.filter((other) => other !== display);
  const ended = data.hidden ? [] : room.clear(screens, others);
  // The object stays the same, because the room tells displays apart by identity.
  Object.assign(display, { data, screens });
  room.pushDisplays(ended);
  room.onPicture(display.id);
}

function hide(room: Room, call: Call) {
  const hidden = call.data.hidden === true;
  place(room, call, ({ data, id }) => ({
    data: { ...data, hidden, preview_url: hidden ? previewUrl(room, id) : undefined },
  }));
}

function move(room: Room, call: Call) {
  const slot = Number(call.data.destination_slot);
  // This also refuses a slot that isn't a number, since NaN is in no list of positions.
  if (!room.positions.includes(slot)) throw new Refusal('parameters');
  place(room, call, () => ({ screens: [slot] }));
}

/** The picture stands still after a moment, so that a window on its way out isn't in it. */
function pause(room: Room, call: Call) {
  const display = ownDisplay(room, call);
  const frozen = call.data.freeze === true;
  const delay = Number(call.data.delay) || 0;
  // Permission is checked before the delay, and the handler returns without waiting for it.
  if (delay > 0) setTimeout(() => freeze(room, display, frozen), delay);
  else freeze(room, display, frozen);
}

async function screenshot(room: Room, { data, device }: Call) {
  // Criteria that the request leaves out match everything; with neither id nor screen, the room's
  // first display is taken.
  const display = room.displays.find(
    ({ id, screens }) =>
      (data.display_id ?? id) === id && (data.screen === undefined || screens.includes(Number(data.screen))),
  );
  if (!display) throw new Refusal('parameters');
  const isPrivate = display.data.privacy_mode === true || room.state.privacy_mode;
  // Nobody gets a hidden display's picture, and a private one goes only to the device that streams
  // it.
  if (display.data.hidden || (isPrivate && room.streamerOf(display) !== device.id)) throw new Refusal('private');
  await wait(Number(data.delay) || 0);
  // Read after the wait, so the picture is the one at the end of the delay. A display that ended
  // meanwhile has lost its picture, which leads to 'later'.
  const picture = room.pictures.get(display.id);
  if (!picture) throw new Refusal('later');
  return { data_uri: `data:image/png;base64,${(await toPng(picture)).toString('base64')}` };
}

async function signal(room: Room, call: Call) {
  const display = displayOf(room, call);
  if (room.streamerOf(display) !== call.device.id) throw new Refusal('permission');
  const data = call.data.data as { type?: string };
  await receiverFor(room, display, data.type === 'sdp').handle(data);
}

/** What steers something that a display shows. */
export const steeringRequests: Handlers<Room> = {
  get_screenshot: screenshot,
  webrtc_message: signal,
  stream_network_stats: () => {},
  stream_stats_subscribe: (room, call) => void call.device.follows.add(displayOf(room, call).id),
  // Unlike subscribing, this doesn't look the display up, so it also works after the display has
  // ended.
  stream_stats_unsubscribe: (_room, { data, device }) => void device.follows.delete(String(data.display_id)),
  stream_freeze: pause,
  stream_hibernate: (room, call) => hibernate(room, ownDisplay(room, call)),
  stream_hide: hide,
  stream_move: move,
  stream_smoothness: takes('smoothness'),
  set_stream_source: takes('source'),
  set_privacy_mode: takes('privacy_mode'),
  set_volume: takes('volume'),
  set_mute: takes('mute'),
};
