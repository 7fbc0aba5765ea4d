import { setTimeout as wait } from 'node:timers/promises';
import { mayShow, mayStop } from '../permissions.ts';
import { toPng } from '../picture.ts';
import type { Room } from '../room.ts';
import { freeze, hibernate, receiverFor, startStream } from '../streams.ts';
import { Refusal, type Call, type Device, type Display, type Fields, type Handlers } from '../types.ts';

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

/** Without any named, all that the asker has to do with. Some clients name quarters that this room lacks. */
function screensOf(room: Room, { data: { screens }, device }: Call): number[] {
  const { access_mode, control_list } = room.state;
  const isLimited = !device.presenter && access_mode !== 'open';
  if (screens === undefined) return (isLimited && control_list[device.id]) || room.positions;
  const known = Array.isArray(screens) ? room.positions.filter((position) => screens.includes(position)) : [];
  if (known.length === 0) throw new Refusal('parameters');
  return known;
}

const isActiveStream = (room: Room, device: Device) => (display: Display) =>
  display.type === 'stream' && !display.data.hibernating && room.streamerOf(display) === device.id;

const isVisible = ({ data }: Display) => !data.hidden;

function displayStream(room: Room, call: Call) {
  const { afterReply, data, device } = call;
  const streamer = room.devices.get(String(data.id));
  if (!streamer) throw new Refusal('parameters');
  const screens = screensOf(room, call);
  if (!mayShow(room, device, screens)) throw new Refusal('permission');

  const earlier = room.displays.filter(isActiveStream(room, streamer));
  earlier.forEach((display) => room.remove(display));
  // Nobody loses a screen to a picture that isn't shown there.
  const ended = data.hidden ? [] : room.clear(screens, room.displays.filter(isVisible));
  const { id, name, presenter } = streamer;
  const display = room.add('stream', device, screens, {
    frozen: false,
    has_audio: false,
    hibernating: false,
    hidden: data.hidden === true,
    mute: data.mute === true,
    privacy_mode: false,
    ready: false,
    smoothable: true,
    smoothness: 0,
    source: data.source ?? 'screen',
    stream: data.stream ?? 'webrtc',
    volume: 1,
    ...(id === device.id ? {} : { streamer: { id, name, presenter } }),
  });
  if (data.hidden) display.data.preview_url = `${room.url}/preview/${display.id}`;
  room.pushDisplays();
  ended.forEach((other) => room.stopStream(other));
  afterReply(() => startStream(room, streamer, { is_restart: earlier.length > 0 }));
}

/**
 * A preview lies over what the class sees, and both may be stopped by their screens. Who has to do with a preview
 * means that one.
 */
function displaysToStop(room: Room, { data, device }: Call, screens: number[]) {
  const there = room.displays.filter((display) => display.screens.some((position) => screens.includes(position)));
  if (data.screens === undefined) return there;
  const isMine = ({ client, data: { hidden, streamer } }: Display) =>
    hidden && [client.id, (streamer as Fields | undefined)?.id].includes(device.id);
  const preview = there.find(isMine);
  return preview ? [preview] : there.filter(isVisible);
}

function displayNone(room: Room, call: Call) {
  const screens = screensOf(room, call);
  const there = displaysToStop(room, call, screens);
  const allowed = there.filter((display) => mayStop(room, call.device, display));
  if (there.length > 0 && allowed.length === 0) throw new Refusal('permission');
  const ended = room.clear(screens, allowed);
  room.pushDisplays();
  ended.forEach((id) => room.stopStream(id));
}

function displayWidget(room: Room, call: Call) {
  const { config } = call.data as { config?: { type: string; data: { title?: string } } };
  const screens = screensOf(room, call);
  if (config?.type !== 'clock') throw new Refusal('parameters');
  if (!mayShow(room, call.device, screens)) throw new Refusal('permission');
  const ended = room.clear(screens, room.displays.filter(isVisible));
  room.add('widget', call.device, screens, { ready: true, widget_config: { ...config, title: config.data.title } });
  room.pushDisplays();
  ended.forEach((id) => room.stopStream(id));
}

/** The quickest form of most wishes: the display takes over a value that the request names. */
const takes = (key: string, type: 'boolean' | 'number' | 'string') => (room: Room, call: Call) => {
  const value = call.data[key];
  if (typeof value !== type) throw new Refusal('parameters');
  room.change(ownDisplay(room, call), { [key]: value });
};

/** From now on it needs its screens for itself. */
function takeScreens(room: Room, display: Display, screens: number[]) {
  const others = room.displays.filter((other) => other !== display && isVisible(other));
  const ended = room.clear(screens, others);
  display.screens = screens;
  room.pushDisplays();
  ended.forEach((id) => room.stopStream(id));
}

function hide(room: Room, call: Call) {
  const display = ownDisplay(room, call);
  const hidden = call.data.hidden === true;
  const { preview_url: _, ...data } = display.data;
  display.data = { ...data, hidden, ...(hidden ? { preview_url: `${room.url}/preview/${display.id}` } : {}) };
  if (hidden) return room.pushDisplays();
  takeScreens(room, display, display.screens);
  room.onPicture(display.id);
}

function move(room: Room, call: Call) {
  const display = ownDisplay(room, call);
  const slot = Number(call.data.destination_slot);
  if (!room.positions.includes(slot)) throw new Refusal('parameters');
  if (display.data.hidden) {
    display.screens = [slot];
    room.pushDisplays();
  } else takeScreens(room, display, [slot]);
}

/** The picture stands still after a moment, so that a window on its way out isn't in it. */
function pause(room: Room, call: Call) {
  const display = ownDisplay(room, call);
  const frozen = call.data.freeze === true;
  const delay = Number(call.data.delay) || 0;
  if (delay > 0) setTimeout(() => freeze(room, display, frozen), delay);
  else freeze(room, display, frozen);
}

async function screenshot(room: Room, { data }: Call) {
  const display = room.displays.find(
    ({ id, screens }) =>
      (data.display_id ?? id) === id && (data.screen === undefined || screens.includes(Number(data.screen))),
  );
  if (!display) throw new Refusal('parameters');
  if (display.data.hidden || display.data.privacy_mode || room.state.privacy_mode) throw new Refusal('private');
  await wait(Number(data.delay) || 0);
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

export const displayRequests: Handlers<Room> = {
  display_stream: displayStream,
  display_none: displayNone,
  display_widget: displayWidget,
  get_screenshot: screenshot,
  webrtc_message: signal,
  stream_network_stats: () => {},
  stream_stats_subscribe: (room, call) => void call.device.follows.add(displayOf(room, call).id),
  stream_stats_unsubscribe: (_room, { data, device }) => void device.follows.delete(String(data.display_id)),
  stream_freeze: pause,
  stream_hibernate: (room, call) => hibernate(room, ownDisplay(room, call)),
  stream_hide: hide,
  stream_move: move,
  stream_smoothness: takes('smoothness', 'number'),
  set_stream_source: takes('source', 'string'),
  set_privacy_mode: takes('privacy_mode', 'boolean'),
  set_volume: takes('volume', 'number'),
  set_mute: takes('mute', 'boolean'),
};
