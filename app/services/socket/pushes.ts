import type { TextKey } from '../../lib/texts.ts';
import type { Validator } from '../../lib/validation/index.ts';
import type RoomRequests from './room-requests.ts';
import { logCopy } from './log-copy.ts';
import { applyState, readPush } from './state-push.ts';
import { acknowledged, pushes, startStreamShape, type BoxSocket, type Push, type StartStream } from './wire.ts';

type Room = RoomRequests;
type Handle = (room: Room, record: unknown) => void;

const NOTICES = new Map<string, { icon: string; text: TextKey }>([
  ['quadrants_deferred', { icon: 'information', text: 'service_socket.notice_quadrants_deferred' }],
  ['stream_error', { icon: 'warning-circle', text: 'service_socket.notice_stream_error' }],
  ['stream_missing', { icon: 'warning-circle', text: 'service_socket.notice_stream_missing' }],
  ['video_error', { icon: 'warning-circle', text: 'service_socket.notice_video_error' }],
]);

/** Only what has the right shape goes on; the rest is dropped with a word on what was wrong. */
function checked<Name extends keyof typeof pushes>(
  name: Name,
  handle: (room: Room, record: Push<Name>) => void,
): Handle {
  return (room, record) => {
    const result = (pushes[name] as Validator<Push<Name>>)(record);
    if (result.success) handle(room, result.value);
    else room.logger.warn(`${name} type proxy failed`, { error: result.error.display() });
  };
}

function startStream(room: Room, record: unknown) {
  if (room.streamSource === 'screen' && !room.platform.hasPermissionsToShare) {
    room.showShareScreenPermissionsModal = true;
    return;
  }
  const order: StartStream = readPush(room, record, startStreamShape);
  if (order.spoofed_room) room.spoofedRoom = order.spoofed_room;
  room.overriddenStream = order.overridden_stream ?? null;
  room.resolution = order.resolution ?? null;
  room.outputResolution = order.output_resolution ?? null;
  room.frameRate = order.frame_rate ?? null;
  room.quality = order.quality ?? null;
  room.webrtcCodec = order.webrtc_codec ?? null;
  room.videoPort = order.video_port ?? null;
  room.audioPort = order.audio_port ?? null;
  room.controlPort = order.control_port ?? null;
  room.airplayPort = order.airplay_port ?? null;
  room.airplayEventPort = order.airplay_event_port ?? null;
  room.airplayTimingPort = order.airplay_timing_port ?? null;
  room.videoProxyPort = order.video_proxy_port ?? null;
  room.trigger('start_stream', order);
}

const HANDLERS: Record<string, Handle> = {
  state: applyState,
  start_stream: startStream,
  stop_stream: (room) => {
    room.classroomStreamViewerCount = 0;
    room.trigger('stop_stream');
  },
  notice: checked('notice', (room, { topic }) => {
    const notice = NOTICES.get(topic);
    if (notice) room.notifications.show(notice.icon, room.intl.t(notice.text));
  }),
  device_joined: checked('device_joined', (room, { device }) => room.trigger('device_joined', device)),
  device_left: checked('device_left', (room, { id }) => room.trigger('device_left', id)),
  device_requested_control: checked('device_requested_control', (room, { id }) => {
    room.trigger('device_requested_control', id);
  }),
  device_cancelled_control: checked('device_cancelled_control', (room, { id }) => {
    if (id === room.id) room.requestingControl = false;
    room.trigger('device_cancelled_control', id);
  }),
  input: checked('input', (room, record) => room.trigger('input', record)),
  kicked: checked('kicked', (room, record) => room.trigger('kicked', record)),
  webrtc_receive_message: checked('webrtc_receive_message', (room, record) => room.trigger('webrtc_message', record)),
  stream_stats: checked('stream_stats', (room, record) => room.trigger('stream_stats', record)),
  start_consumer: (room) => room.trigger('start_consumer'),
  stop_consumer: (room) => room.trigger('stop_consumer'),
  viewer_count: checked('viewer_count', (room, { viewer_count }) => {
    room.classroomStreamViewerCount = viewer_count;
    room.stream.streamer?.setConsumerCount?.(viewer_count);
  }),
  livestream_config: checked('livestream_config', (room, configuration) => {
    room.livestreamConfig = configuration;
  }),
  livestream_freeze: checked('livestream_freeze', (room, { freeze }) => room.trigger('livestream_freeze', freeze)),
  livestream_permitted: checked('livestream_permitted', (room, { permitted }) => {
    room.livestreamPermitted = permitted;
    room.trigger('livestream_permitted', permitted);
  }),
  applet_message_to_client: checked('applet_message_to_client', (room, message) => {
    room.trigger('applet_message_to_client', message);
  }),
  display: () => {},
  link: () => {},
};

/** Takes what the box says unasked; each handler runs whole before the next message. */
export function listenForPushes(room: Room, socket: BoxSocket, deliver: (handle: () => void) => void) {
  for (const [name, handle] of Object.entries(HANDLERS)) {
    const receive = (record: unknown) => {
      if (name !== 'input') room.logger.info(`received unsolicited ${JSON.stringify(name)}`, logCopy(record));
      handle(room, record);
    };
    socket.on(
      name,
      acknowledged((record) => deliver(() => receive(record))),
    );
  }
}
