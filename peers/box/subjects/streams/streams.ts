import type { Frame } from '../../picture.ts';
import { Receiver } from '../../receiver.ts';
import type { Room } from '../../room.ts';
import type { Device, Display, Fields } from '../../types.ts';

/** The settings of a stream when the client has no other wishes. */
const ORDER = { frame_rate: '30', quality: 'standard', resolution: '1080' };

export function startStream(room: Room, streamer: Device, order: Fields = {}) {
  const { config = {} } = streamer;
  const wishes = Object.keys(ORDER).flatMap((key) => (config[key] === undefined ? [] : [[key, config[key]]]));
  room.tell(streamer.id, 'start_stream', { ...ORDER, ...Object.fromEntries(wishes), ...room.streamOrder, ...order });
}

/** The address at which a presenter sees a hidden stream. */
export const previewUrl = ({ url }: Room, displayId: string) => `${url}/preview/${displayId}`;

/**
 * Finds or creates the receiver of a display's stream. A second offer begins a new connection, so it gets a new
 * receiver.
 */
export function receiverFor(room: Room, display: Display, isOffer: boolean) {
  const existing = room.receivers.get(display.id);
  if (existing && !(isOffer && existing.offer)) return existing;
  existing?.close();

  const streamer = room.streamerOf(display);
  const receiver: Receiver = new Receiver({
    send: (message) => room.tell(streamer, 'webrtc_receive_message', message),
    frame: (frame) => {
      if (!display.data.ready) {
        room.change(display, { has_audio: receiver.hasAudio, has_stats: true, ready: true });
      }
      if (!display.data.frozen) showPicture(room, display, frame);
    },
    second: () => tellStatistics(room, display, receiver),
    dropsCandidates: room.dropsCandidates,
    takesMusic: room.takesMusic,
  });
  room.receivers.set(display.id, receiver);
  return receiver;
}

export function freeze(room: Room, display: Display, frozen: boolean) {
  if (!room.displays.includes(display)) return;
  room.change(display, { frozen });
  const latest = room.receivers.get(display.id)?.lastFrame;
  // While nothing moves on the shared screen, no new picture arrives. Show the last one.
  if (!frozen && latest) showPicture(room, display, latest);
}

/** Ends the stream, but keeps its last picture on the display. */
export function hibernate(room: Room, display: Display) {
  room.receivers.get(display.id)?.close();
  room.receivers.delete(display.id);
  room.change(display, { frozen: true, hibernating: true });
}

export function showPicture(room: Room, { id }: Display, frame: Frame) {
  room.pictures.set(id, frame);
  room.onPicture(id);
}

function tellStatistics(room: Room, { id }: Display, { audio, firstFrameAt = Date.now(), video }: Receiver) {
  const time = (Date.now() - firstFrameAt) / 1000;
  for (const [label, { pauses }] of Object.entries({ audio, video })) {
    if (!pauses) continue;
    const message = { display_id: id, stats: { label, time, ...pauses } };
    for (const device of room.devices.values())
      if (device.follows.has(id)) room.tell(device.id, 'stream_stats', message);
  }
}
