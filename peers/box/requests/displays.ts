import type { Room } from '../room.ts';
import { Refusal, type Call, type Display, type Handlers } from '../types.ts';

function displayOf(room: Room, { data }: Call): Display {
  const display = room.displays.find(({ id }) => id === data.display_id);
  if (!display) throw new Refusal('parameters');
  return display;
}

/** The quickest form of most wishes: the display takes over the values that the request names. */
const takes =
  (...keys: string[]) =>
  (room: Room, call: Call) => {
    const changes = Object.fromEntries(keys.map((key) => [key, call.data[key]]));
    room.change(displayOf(room, call), changes);
  };

function displayStream(room: Room, { afterReply, data, device }: Call) {
  const streamer = room.devices.get(String(data.id));
  if (!streamer) throw new Refusal('parameters');
  const isPortCheck = data.stream === 'port-check';
  const screens = (data.screens as number[] | undefined) ?? room.positions;
  // A device streams to one place at a time; what rests or was shown before gives way.
  const before = room.displays.filter(
    (display) => display.type === 'stream' && room.streamerOf(display) === streamer.id && !display.data.hibernating,
  );
  const isRestart = before.length > 0;
  for (const display of before) room.clear(display.screens);
  const ended = room.clear(screens).filter((id) => id !== streamer.id);
  const { id, name, presenter } = streamer;
  room.add('stream', device, screens, {
    frozen: false,
    has_audio: false,
    hibernating: false,
    hidden: data.hidden ?? false,
    mute: data.mute ?? false,
    privacy_mode: false,
    ready: false,
    smoothable: true,
    smoothness: 0,
    source: data.source ?? 'screen',
    stream: data.stream ?? 'webrtc',
    volume: 1,
    ...(id === device.id ? {} : { streamer: { id, name, presenter } }),
  });
  room.pushDisplays();
  afterReply(() => {
    ended.forEach((other) => room.stopStream(other));
    const override = isPortCheck ? { overridden_stream: 'port-check' } : {};
    streamer.socket.emit('start_stream', { ...room.streamOrder, is_restart: isRestart, ...override });
  });
}

function displayNone(room: Room, { data }: Call) {
  const ended = room.clear((data.screens as number[] | undefined) ?? room.positions);
  room.pushDisplays();
  ended.forEach((id) => room.stopStream(id));
}

/** A frozen picture stays after a moment, so that a window on its way out isn't in it. */
function freeze(room: Room, call: Call) {
  const display = displayOf(room, call);
  const { delay, freeze: frozen } = call.data;
  setTimeout(() => room.displays.includes(display) && room.change(display, { frozen }), Number(delay) || 0);
}

export const displayRequests: Handlers<Room> = {
  display_stream: displayStream,
  display_none: displayNone,
  display_widget: (room, { data, device }) => {
    const config = data.config as { type: string; data: { title?: string } };
    const screens = (data.screens as number[] | undefined) ?? room.positions;
    const ended = room.clear(screens);
    const widget_config = { ...config, title: config.data.title };
    room.add('widget', device, screens, { ready: true, widget_config });
    room.pushDisplays();
    ended.forEach((id) => room.stopStream(id));
  },
  webrtc_message: async (room, call) => {
    await room.receiverFor(displayOf(room, call), call.device).handle(call.data.data as object);
  },
  stream_network_stats: () => {},
  set_stream_source: takes('source'),
  stream_freeze: freeze,
  stream_hide: takes('hidden'),
  stream_smoothness: takes('smoothness'),
  stream_hibernate: (room, call) => room.change(displayOf(room, call), { hibernating: true, ready: false }),
  stream_move: (room, call) => {
    displayOf(room, call).screens = [Number(call.data.destination_slot)];
    room.pushDisplays();
  },
  set_privacy_mode: takes('privacy_mode'),
  set_volume: takes('volume'),
  set_mute: takes('mute'),
};
