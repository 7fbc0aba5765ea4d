/*
 * Puts streams and the clock widget on the room's screens and takes displays off again. Each
 * handler first settles which screens are meant and whether the asker may have them, and only then
 * changes the room, so a refusal leaves the displays as they were. Room.clear frees the screens
 * and returns the devices whose streams ended. These go to pushDisplays at the end, which sends
 * the new list before it tells them to stop.
 */
import { mayShow, mayStop } from '../permissions.ts';
import { checkPorts, PORT_CHECK } from '../port-check.ts';
import type { Room } from '../room.ts';
import { previewUrl, startStream } from '../streams.ts';
import { Refusal, type Call, type Device, type Display, type Handlers } from '../types.ts';

/** Without any named, all that the asker has to do with. Some clients name quarters that this room lacks. */
function screensOf(room: Room, { data: { screens }, device }: Call): number[] {
  const { access_mode, control_list } = room.state;
  const isLimited = !device.presenter && access_mode !== 'open';
  // A limited device without an entry in control_list falls through to all positions; the caller's
  // permission check decides then. With positions [1, 2] and control_list { a: [2] }, a gets [2]
  // and b gets [1, 2].
  if (screens === undefined) return (isLimited && control_list[device.id]) || room.positions;
  // Filtering the positions, not the request, drops unknown numbers and duplicates: of [4, 2, 2],
  // a room with [1, 2] keeps [2].
  const known = Array.isArray(screens) ? room.positions.filter((position) => screens.includes(position)) : [];
  if (known.length === 0) throw new Refusal('parameters');
  return known;
}

/**
 * Hibernating streams don't count, so they outlast the removal of earlier streams when their
 * device starts a new one.
 */
const isActiveStream = (room: Room, device: Device) => (display: Display) =>
  display.type === 'stream' && !display.data.hibernating && room.streamerOf(display) === device.id;

function displayStream(room: Room, call: Call) {
  const { afterReply, data, device } = call;
  const streamer = room.devices.get(String(data.id));
  if (!streamer) throw new Refusal('parameters');
  const screens = screensOf(room, call);
  // Only presenters look at others' screens, or at one that nobody else sees. That takes no screen from anybody.
  const isForPresenters = data.hidden === true || streamer !== device;
  if (isForPresenters && !device.presenter) throw new Refusal('permission');
  if (!data.hidden && !mayShow(room, device, screens)) throw new Refusal('permission');

  const earlier = room.displays.filter(isActiveStream(room, streamer));
  // This must come before room.clear. Otherwise clear could return this same streamer, and
  // pushDisplays would send it stop_stream although it is about to start.
  earlier.forEach((display) => room.remove(display));
  const ended = data.hidden ? [] : room.clear(screens, room.visibleDisplays);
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
  // The address needs the id that room.add has just made.
  if (data.hidden) display.data.preview_url = previewUrl(room, display.id);
  const isPortCheck = data.stream === 'port-check';
  if (isPortCheck) checkPorts(room, display);
  room.pushDisplays(ended);
  const order = isPortCheck ? PORT_CHECK : { is_restart: earlier.length > 0 };
  afterReply(() => startStream(room, streamer, order));
}

/**
 * A preview lies over what the class sees, and both may be stopped by their screens. Who has to do with a preview
 * means that one.
 */
function displaysToStop(room: Room, { data, device }: Call, screens: number[]) {
  const there = room.displays.filter((display) => display.screens.some((position) => screens.includes(position)));
  if (data.screens === undefined) return there;
  // If preview P and stream S share screen 1, the presenter who opened P stops only P by naming
  // [1]; a device unconnected with P gets S.
  const preview = there.find(
    (display) => display.data.hidden && [display.client.id, room.streamerOf(display)].includes(device.id),
  );
  return preview ? [preview] : there.filter(({ data }) => !data.hidden);
}

function displayNone(room: Room, call: Call) {
  const screens = screensOf(room, call);
  const there = displaysToStop(room, call, screens);
  const allowed = there.filter((display) => mayStop(room, call.device, display));
  // One display that may be stopped is enough; the others stay. Empty screens are no error.
  if (there.length > 0 && allowed.length === 0) throw new Refusal('permission');
  const ended = room.clear(screens, allowed);
  room.pushDisplays(ended);
}

function displayWidget(room: Room, call: Call) {
  const { config } = call.data as { config?: { type: string; data: { title?: string } } };
  const screens = screensOf(room, call);
  if (config?.type !== 'clock') throw new Refusal('parameters');
  if (!mayShow(room, call.device, screens)) throw new Refusal('permission');
  const ended = room.clear(screens, room.visibleDisplays);
  room.add('widget', call.device, screens, { ready: true, widget_config: { ...config, title: config.data.title } });
  room.pushDisplays(ended);
}

/** What puts something on the displays or takes it off. */
export const displayRequests: Handlers<Room> = {
  display_stream: displayStream,
  display_none: displayNone,
  display_widget: displayWidget,
};
