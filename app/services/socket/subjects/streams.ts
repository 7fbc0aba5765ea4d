import { StreamTypes } from '../../../lib/enums/index.ts';
import { capResolution } from '../../../lib/util/capResolution.ts';
import { booleanP, stringP, unknownP, type Validated, type Validator } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { amountP, anyRecordP, fieldsP, listP, maybeP, readFields, textP, type FieldsOf } from '../shapes.ts';
import { field, keptField, message } from '../subject.ts';
import { maySee, type DisplayRecord } from './displays.ts';

export type Source = 'screen' | 'camera';
type Screens = number[] | undefined;

const MOVIE_DELAY = 2000;

const spoofedRoomP = fieldsP({
  boxId: maybeP(textP),
  ipAddress: stringP,
  macAddress: maybeP(stringP),
  name: maybeP(stringP),
  pairPublicKey: maybeP(stringP),
  wildcardHostname: maybeP(stringP),
});
export type SpoofedRoom = Validated<typeof spoofedRoomP>;

const startStreamShape = {
  airplay_event_port: amountP,
  airplay_port: amountP,
  airplay_timing_port: amountP,
  audio_port: amountP,
  control_port: amountP,
  display_id: textP,
  frame_rate: textP,
  is_restart: booleanP,
  output_resolution: fieldsP({ height: amountP, width: amountP }),
  overridden_stream: stringP,
  port_check_ports_tcp: listP(amountP),
  port_check_ports_udp: listP(amountP),
  quality: stringP,
  resolution: textP,
  spoofed_room: spoofedRoomP,
  video_port: amountP,
  video_proxy_port: amountP,
  webrtc_codec: stringP,
} satisfies Record<string, Validator<unknown>>;

/** The box's order to start streaming, and how it wants the stream. */
export type StartStream = FieldsOf<typeof startStreamShape>;

const networkStatsP = fieldsP({ display_id: textP, stats: anyRecordP });
const signalP = fieldsP({
  ice: maybeP(fieldsP({ candidate: maybeP(stringP), sdpMLineIndex: maybeP(amountP) })),
  sdp: maybeP(stringP),
});

export interface Events {
  input: [Record<string, unknown>];
  start_stream: [StartStream];
  stop_stream: [];
  stream_stats: [Validated<typeof networkStatsP>];
  webrtc_message: [Validated<typeof signalP>];
}

/** How the box wants this client's stream. */
export const state = {
  /** Another room that the box wants the stream to go to. */
  spoofedRoom: field<SpoofedRoom | null>(null),
  overriddenStream: field<string | null>(null),
  resolution: field<string | null>(null),
  outputResolution: field<{ height: number; width: number } | null>(null),
  frameRate: field<string | null>(null),
  quality: field<string | null>(null),
  webrtcCodec: keptField<string | null>(null),
  videoPort: field<number | null>(null),
  audioPort: field<number | null>(null),
  controlPort: field<number | null>(null),
  airplayPort: field<number | null>(null),
  airplayEventPort: field<number | null>(null),
  airplayTimingPort: field<number | null>(null),
  videoProxyPort: field<number | null>(null),

  showShareScreenPermissionsModal: keptField(false),
  showAccessibilityPermissionsModal: keptField(false),
  showShareInstructions: field(false),
};

function startStream(room: Room, record: unknown) {
  if (room.streamSource === 'screen' && !room.platform.hasPermissionsToShare) {
    room.showShareScreenPermissionsModal = true;
    return;
  }
  const order = readFields(record, startStreamShape);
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

export const messages = {
  input: message(anyRecordP, (room, record) => room.trigger('input', record)),
  start_stream: message(unknownP, startStream),
  stop_stream: message(unknownP, (room) => {
    room.classroomStreamViewerCount = 0;
    room.trigger('stop_stream');
  }),
  stream_stats: message(networkStatsP, (room, record) => room.trigger('stream_stats', record)),
  webrtc_receive_message: message(signalP, (room, record) => room.trigger('webrtc_message', record)),
};

export const getters = {
  frozen: (room: Room) => room.myDisplay?.data.frozen ?? false,
  hidden: (room: Room) => room.myDisplay?.data.hidden ?? false,
  smoothness: (room: Room) => room.myDisplay?.data.smoothness ?? 0,
  streamSource: (room: Room) => (room.myDisplay?.data.source === 'camera' ? 'camera' : 'screen'),

  isSharing: (room: Room) => room.myDisplay?.data.ready === true,
  isSharingScreen: (room: Room) => room.isSharing && room.streamSource !== 'camera',
  isSharingCamera: (room: Room) => room.isSharing && room.streamSource === 'camera',

  canShare: (room: Room) => {
    if (room.notStartable) return false;
    if (!room.hasStreamHibernateFeature) return !room.isSharingScreen;
    return room.myDisplays.every((display) => room.displayHibernating(display) || room.displayFrozen(display));
  },

  /** Where this client's stream goes. */
  streamRoom: (link: Room) => {
    const { room, spoofedRoom } = link;
    if (spoofedRoom) return { type: 'spoofedRoom', spoofedRoom } as const;
    return room && ({ type: 'room', room } as const);
  },
};

export function mayCapture({ mediaDevices, platform }: Room, source: Source) {
  if (source === 'screen') return platform.hasPermissionsToShare;
  return !platform.grantsRightsInSettings || mediaDevices.cameraAccessGranted;
}

/** Several people share a split screen, so a share on one quarter is silent. */
function isMutedOn(room: Room, screens: Screens) {
  if (!room.isQuadrants) return false;
  return screens?.length === 1 || (!room.inPresenterControl && room.myControls.length === 1);
}

export const methods = {
  /** Tells the box how this client streams. */
  setConfig: (room: Room, config: Record<string, unknown> = {}) => {
    const { proxy_password, proxy_username, ...requestData } = config;
    if (room.currentUser.enableProxyPassthrough) Object.assign(requestData, { proxy_password, proxy_username });
    const { resolution } = requestData;
    if (!room.hasMultipleResolutionFeature) requestData.full_hd = resolution === '1080';
    if (typeof resolution === 'string') {
      const limit = room.platform.getStreamResolutionLimit(room.stream.streamingMethod);
      requestData.resolution = capResolution(resolution, limit?.resolution);
    }
    return room.request('set_config', requestData);
  },

  // Starting a share

  shareMyScreen: async (room: Room, screens?: Screens, source: Source = 'screen', hidden?: boolean) => {
    if (!mayCapture(room, source)) {
      room.showShareScreenPermissionsModal = true;
      return;
    }
    const { id } = room;
    if (id === null) throw new Error('no id');
    await room.shareOtherScreen(id, screens, source, hidden);
    await room.waitForStreamReady(id).catch(() => null);
  },

  /** The box answers with the order to try its ports. */
  portCheck: async (room: Room) => {
    const { id } = room;
    if (id === null) return;
    await room.shareScreen(id, undefined, undefined, undefined, StreamTypes.PORT_CHECK);
    await room.waitForStreamReady(id).catch(() => null);
  },

  shareOtherScreen: async (room: Room, deviceId: string, screens?: Screens, source?: Source, hidden?: boolean) => {
    await room.revokeControl(screens);
    return room.shareOtherScreenWithoutRevoking(deviceId, screens, source, hidden);
  },

  /** The display on which the device appears; null when it never did. */
  shareOtherScreenWithoutRevoking: async (
    room: Room,
    deviceId: string,
    screens?: Screens,
    source: Source = 'screen',
    hidden?: boolean,
  ) => {
    await room.shareScreenWithoutRevoking(deviceId, screens, isMutedOn(room, screens), source, undefined, hidden);
    return room.waitForStream(deviceId).catch(() => null);
  },

  shareScreen: async (
    room: Room,
    deviceId: string,
    screens: Screens,
    mute?: boolean,
    source?: Source,
    streamType?: string,
    hidden?: boolean,
  ) => {
    await room.revokeControl(screens);
    await room.shareScreenWithoutRevoking(deviceId, screens, mute, source, streamType, hidden);
  },

  shareScreenWithoutRevoking: async (
    room: Room,
    id: string,
    screens: Screens,
    mute?: boolean,
    source?: Source,
    streamType?: string,
    hidden?: boolean,
  ) => {
    await room.readyToDisplay();
    // Native streaming methods only capture the whole screen.
    const stream = source === 'camera' || room.stream.sourceId ? room.stream.rtcMethod : streamType;
    const version = room.hasQuadrantsFeature ? 3 : 1;
    await room.request('display_stream', { hidden, id, mute, screens, source, stream, version });
  },

  // Steering a stream

  canPauseStream: (room: Room, display: DisplayRecord) =>
    maySee(room, display) && room.hasFreezeFeature && room.canStopDisplay(display),
  freezeStream: (room: Room, freeze: boolean, delay: number, display_id: string) =>
    room.request('stream_freeze', { delay, display_id, freeze }),

  hideStream: (room: Room, display_id: string, hidden: boolean) => room.request('stream_hide', { display_id, hidden }),
  hibernateStream: (room: Room, display_id: string) => room.request('stream_hibernate', { display_id }),
  moveStream: (room: Room, display_id: string, destination_slot: number) =>
    room.request('stream_move', { destination_slot, display_id }),

  canSetMovieMode: (room: Room, display: DisplayRecord) => {
    const smoothable = display.data.smoothable ?? false;
    return (
      room.hasMovieModeFeature && room.currentUser.enableMovieMode && smoothable && room.canControlDisplay(display)
    );
  },
  /** Movie mode delays the picture, so that it runs evenly. */
  toggleMovieMode: (room: Room, { data, id }: DisplayRecord) =>
    room.streamSmoothness(data.smoothness ? 0 : MOVIE_DELAY, id),
  streamSmoothness: (room: Room, smoothness: number, display_id: string) =>
    room.request('stream_smoothness', { display_id, smoothness }),

  setStreamSource: async (room: Room, source: Source) => {
    const { myDisplay } = room;
    if (!myDisplay || !room.hasSetStreamSourceFeature) return undefined;
    return room.request('set_stream_source', { display_id: myDisplay.id, source });
  },

  canSetVolume: (room: Room, display: DisplayRecord) => {
    const audible = display.data.has_audio ?? false;
    return !room.roomMute && room.hasVolumeFeature && audible && room.canControlDisplay(display);
  },
  setVolume: (room: Room, volume: number, display_id: string) => room.request('set_volume', { display_id, volume }),
  setMute: (room: Room, mute: boolean, display_id: string) => room.request('set_mute', { display_id, mute }),

  // Below the picture

  sendWebRTCMessage: (room: Room, display_id: string, data: object) =>
    room.request('webrtc_message', { data, display_id }),
  sendStreamNetworkStats: (room: Room, display_id: string, stats: object) =>
    room.request('stream_network_stats', { display_id, stats }, true),
  subscribeToStreamStats: (room: Room, display_id: string) => room.request('stream_stats_subscribe', { display_id }),
  unsubscribeFromStreamStats: (room: Room, display_id: string) =>
    room.request('stream_stats_unsubscribe', { display_id }),
};
