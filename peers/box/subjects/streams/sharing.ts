/*
 * Starts a stream for a display. The request may come from the streaming device itself or from a
 * presenter who shows another device. After the checks, the streamer's earlier streams end, the
 * screens are cleared, the new display is added and announced, and the streamer is told to start
 * sending once the reply is out.
 */
import { screensOf } from '../../displays.ts';
import { mayShow } from '../../permissions.ts';
import type { Room } from '../../room.ts';
import { Refusal, type Call, type Device, type Display } from '../../types.ts';
import { checkPorts, PORT_CHECK } from './port-check.ts';
import { previewUrl, startStream } from './streams.ts';

/**
 * Leaves out hibernating streams, so their last picture stays when the device begins a new stream.
 */
const isActiveStream = (room: Room, device: Device) => (display: Display) =>
  display.type === 'stream' && !display.data.hibernating && room.streamerOf(display) === device.id;

export function displayStream(room: Room, call: Call) {
  const { afterReply, data, device } = call;
  const streamer = room.devices.get(String(data.id));
  if (!streamer) throw new Refusal('parameters');
  const screens = screensOf(room, call);
  // Only presenters may show another device's screen, or open a preview. A preview (`hidden`) takes no screen away.
  const isForPresenters = data.hidden === true || streamer !== device;
  if (isForPresenters && !device.presenter) throw new Refusal('permission');
  // The last check. Everything below changes the room, so refusals must come before it.
  if (!data.hidden && !mayShow(room, device, screens)) throw new Refusal('permission');

  const earlier = room.displays.filter(isActiveStream(room, streamer));
  earlier.forEach((display) => room.remove(display));
  const ended = data.hidden ? [] : room.clear(screens, room.visibleDisplays);
  const { id, name, presenter } = streamer;
  // The display is added for the requesting device. A different streamer is noted in `streamer`.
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
  if (data.hidden) display.data.preview_url = previewUrl(room, display.id);
  const isPortCheck = data.stream === 'port-check';
  // Needs the new display, and comes before `pushDisplays` so that the results are in its data by
  // then.
  if (isPortCheck) checkPorts(room, display);
  room.pushDisplays(ended);
  // `is_restart` tells the device that this stream replaces one of its own.
  const order = isPortCheck ? PORT_CHECK : { is_restart: earlier.length > 0 };
  afterReply(() => startStream(room, streamer, order));
}
