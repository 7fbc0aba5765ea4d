import { StreamTypes } from '../../../lib/enums/index.ts';
import { capResolution } from '../../../lib/util/capResolution.ts';
import {
  amountP,
  anyRecordP,
  booleanP,
  fieldsP,
  stringP,
  textP,
  unknownP,
  type Validated,
  type Validator,
} from '../../../lib/validation/index.ts';
import { nameForBox, sourceNamed, type ShareSource } from '../../stream/source.ts';
import type SocketService from '../index.ts';
import { untilDoneOrSilent } from '../patience.ts';
import { type FieldsOf, tolerantListP, maybeP, readFields } from '../../../lib/validation/tolerant.ts';
import { field, keptField, message } from '../subject.ts';
import { maySee, type DisplayRecord } from './displays.ts';

export type Source = 'screen' | 'camera';
type Screens = number[] | undefined;

const MOVIE_DELAY_MS = 2000;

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
  port_check_ports_tcp: tolerantListP(amountP),
  port_check_ports_udp: tolerantListP(amountP),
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

/**
 * The resolution, ports and other settings that the box has ordered for this client's stream, and which dialogs and
 * instructions for sharing the user sees.
 */
export const state = {
  /**
   * The box that gets this client's stream, if the room's box has named one when it ordered the stream. Otherwise, the
   * stream goes to the room's own box.
   */
  spoofedRoom: field<SpoofedRoom | null>(null),
  webrtcCodec: keptField<string | null>(null),
  /** The box's latest order to start streaming. */
  streamOrder: field<StartStream>({}),

  /** The id of the display whose picture this client has asked to go on. Is null once it has asked for a pause. */
  resumedDisplayId: keptField<string | null>(null),

  showShareScreenPermissionsModal: keptField(false),
  showAccessibilityPermissionsModal: keptField(false),
  showShareInstructions: field(false),
};

function startStream(socket: SocketService, record: unknown) {
  if (socket.streamSource === 'screen' && !socket.platform.hasPermissionsToShare) {
    socket.showShareScreenPermissionsModal = true;
    return;
  }
  const order = readFields(record, startStreamShape);
  if (order.spoofed_room) socket.spoofedRoom = order.spoofed_room;
  socket.streamOrder = order;
  socket.webrtcCodec = order.webrtc_codec ?? null;
  socket.trigger('start_stream', order);
}

export const messages = {
  input: message(anyRecordP, (socket, record) => socket.trigger('input', record)),
  start_stream: message(unknownP, startStream),
  stop_stream: message(unknownP, (socket) => {
    socket.classroomStreamViewerCount = 0;
    socket.trigger('stop_stream');
  }),
  stream_stats: message(networkStatsP, (socket, record) => socket.trigger('stream_stats', record)),
  webrtc_receive_message: message(signalP, (socket, record) => socket.trigger('webrtc_message', record)),
};

const ordered =
  <Name extends keyof StartStream>(name: Name) =>
  (socket: SocketService): NonNullable<StartStream[Name]> | null =>
    socket.streamOrder[name] ?? null;

export const getters = {
  overriddenStream: ordered('overridden_stream'),
  resolution: ordered('resolution'),
  outputResolution: ordered('output_resolution'),
  frameRate: ordered('frame_rate'),
  quality: ordered('quality'),
  videoPort: ordered('video_port'),
  audioPort: ordered('audio_port'),
  controlPort: ordered('control_port'),
  airplayPort: ordered('airplay_port'),
  airplayEventPort: ordered('airplay_event_port'),
  airplayTimingPort: ordered('airplay_timing_port'),
  videoProxyPort: ordered('video_proxy_port'),

  frozen: (socket: SocketService) => socket.myDisplay?.data.frozen ?? false,
  hidden: (socket: SocketService) => socket.myDisplay?.data.hidden ?? false,
  smoothness: (socket: SocketService) => socket.myDisplay?.data.smoothness ?? 0,
  streamSource: (socket: SocketService) => (socket.myDisplay?.data.source === 'camera' ? 'camera' : 'screen'),

  isSharing: (socket: SocketService) => socket.myDisplay?.data.ready === true,
  isSharingScreen: (socket: SocketService) => socket.isSharing && socket.streamSource !== 'camera',
  isSharingCamera: (socket: SocketService) => socket.isSharing && socket.streamSource === 'camera',

  canShare: (socket: SocketService) => {
    if (socket.notStartable) return false;
    if (!socket.hasStreamHibernateFeature) return !socket.isSharingScreen;
    return socket.myDisplays.every((display) => socket.displayHibernating(display) || socket.displayFrozen(display));
  },

  /** Where this client's stream goes: to the box that the room's box has named for it, or else to the user's room. */
  streamRoom: (socket: SocketService) => {
    const { room, spoofedRoom } = socket;
    if (spoofedRoom) return { type: 'spoofedRoom', spoofedRoom } as const;
    return room && ({ type: 'room', room } as const);
  },
};

export function mayCapture({ mediaDevices, platform }: SocketService, source: Source) {
  if (source === 'screen') return platform.hasPermissionsToShare;
  return !platform.grantsRightsInSettings || mediaDevices.cameraAccessGranted;
}

/** How a device shall be shared. */
interface ShareWish {
  hidden?: boolean;
  mute?: boolean;
  screens?: Screens;
  source?: Source;
  /** The streaming method. If it is missing, the device uses its usual one. */
  stream?: string;
  /** What this client shall share. If this is missing, the new share shows the same as the running one. */
  shows?: ShareSource;
}

/** A share that covers only one quarter of the screen starts without sound. */
function isMutedOn(socket: SocketService, screens: Screens) {
  if (!socket.isQuadrants) return false;
  return screens?.length === 1 || (!socket.inPresenterControl && socket.myControls.length === 1);
}

export const methods = {
  /** Sends the user's configuration to the box, such as the resolution of shares. */
  setConfig: (socket: SocketService, config: Record<string, unknown> = {}) => {
    const { proxy_password, proxy_username, ...requestData } = config;
    if (socket.currentUser.enableProxyPassthrough) Object.assign(requestData, { proxy_password, proxy_username });
    const { resolution } = requestData;
    if (!socket.hasMultipleResolutionFeature) requestData.full_hd = resolution === '1080';
    if (typeof resolution === 'string') {
      const limit = socket.platform.getStreamResolutionLimit(socket.stream.streamingMethod);
      requestData.resolution = capResolution(resolution, limit?.resolution);
    }
    return socket.request('set_config', requestData);
  },

  // Starting a share

  /**
   * Shares the screen, a window or the camera of this client. Without `shows`, a window that is shared already is shared
   * again, and otherwise the screen.
   */
  shareMyScreen: async (
    socket: SocketService,
    screens?: Screens,
    shows = sourceNamed('screen', socket.stream.streamer?.source),
  ) => {
    const source = nameForBox(shows);
    if (!mayCapture(socket, source)) {
      socket.showShareScreenPermissionsModal = true;
      return;
    }
    const { id } = socket;
    if (id === null) throw new Error('no id');
    const request = socket.shareScreen(id, { mute: isMutedOn(socket, screens), screens, shows, source });
    // While the box is silent, the browser would go on telling the user that their screen is shared.
    if (!(await untilDoneOrSilent(request))) socket.stream.dropPicked();
    await request;
    await socket.waitForStreamReady(id).catch(() => null);
  },

  /** Asks the box for a check of its ports. The box answers with a `start_stream` that lists the ports to try. */
  portCheck: async (socket: SocketService) => {
    const { id } = socket;
    if (id === null) return;
    await socket.shareScreen(id, { stream: StreamTypes.PORT_CHECK });
    await socket.waitForStreamReady(id).catch(() => null);
  },

  shareOtherScreen: async (
    socket: SocketService,
    deviceId: string,
    screens?: Screens,
    source?: Source,
    hidden?: boolean,
  ) => {
    await socket.revokeControl(screens);
    return socket.shareOtherScreenWithoutRevoking(deviceId, screens, source, hidden);
  },

  /**
   * Shares the screen or camera of a device, which can also be this one. Doesn't first take the control of the room's
   * screens from students. Resolves with the new display, or with null when it doesn't appear.
   */
  shareOtherScreenWithoutRevoking: async (
    socket: SocketService,
    deviceId: string,
    screens?: Screens,
    source: Source = 'screen',
    hidden?: boolean,
  ) => {
    await socket.shareScreenWithoutRevoking(deviceId, { hidden, mute: isMutedOn(socket, screens), screens, source });
    return socket.waitForStream(deviceId).catch(() => null);
  },

  shareScreen: async (socket: SocketService, deviceId: string, wish: ShareWish) => {
    await socket.revokeControl(wish.screens);
    await socket.shareScreenWithoutRevoking(deviceId, wish);
  },

  shareScreenWithoutRevoking: async (socket: SocketService, id: string, { shows, ...wish }: ShareWish) => {
    await socket.readyToDisplay();
    const { rtcMethod, sources, streamer } = socket.stream;
    // A check of the ports shows nothing.
    const isOwn = id === socket.id && wish.stream !== StreamTypes.PORT_CHECK;
    const own = isOwn ? (shows ?? sourceNamed(wish.source ?? 'screen', streamer?.source)) : null;
    // Native streaming methods only capture the whole screen. WebRTC also captures cameras and single windows.
    const stream = wish.source === 'camera' || own?.kind === 'window' ? rtcMethod : wish.stream;
    const version = socket.hasQuadrantsFeature ? 3 : 1;
    const ask = () => socket.request('display_stream', { ...wish, id, stream, version });
    await (own ? sources.request(own, ask) : ask());
  },

  /**
   * Lets a paused share go on that was set aside for another share of the same device. Resolves with the new display, or
   * with null when it doesn't appear.
   */
  resumeStream: async (socket: SocketService, deviceId: string, display: DisplayRecord) => {
    const { data, screens } = display;
    await socket.shareScreen(deviceId, {
      mute: isMutedOn(socket, screens),
      screens,
      shows: socket.stream.sources.of(display),
      source: data.source === 'camera' ? 'camera' : 'screen',
      // Another device that shared a window must not use its usual streaming method now, and only the box knows that.
      stream: deviceId !== socket.id && data.stream === StreamTypes.WEBRTC ? StreamTypes.WEBRTC : undefined,
    });
    return socket.waitForStream(deviceId).catch(() => null);
  },

  // Changing a stream

  canPauseStream: (socket: SocketService, display: DisplayRecord) =>
    maySee(socket, display) && socket.hasFreezeFeature && socket.canStopDisplay(display),
  freezeStream: (socket: SocketService, freeze: boolean, delay: number, display_id: string) => {
    socket.resumedDisplayId = freeze ? null : display_id;
    return socket.request('stream_freeze', { delay, display_id, freeze });
  },

  hideStream: (socket: SocketService, display_id: string, hidden: boolean) =>
    socket.request('stream_hide', { display_id, hidden }),
  hibernateStream: (socket: SocketService, display_id: string) => socket.request('stream_hibernate', { display_id }),
  /**
   * Call this before a device begins another share. A device can send only one at a time, so its paused share
   * hibernates: it stays paused, and the device is free.
   */
  setPausedShareAside: async (socket: SocketService, deviceId?: string) => {
    const paused = socket.getDeviceDisplay(deviceId ?? socket.id);
    if (!paused || !socket.displayFrozen(paused) || !socket.hasStreamHibernateFeature) return;
    await socket.hibernateStream(paused.id);
  },
  moveStream: (socket: SocketService, display_id: string, destination_slot: number) =>
    socket.request('stream_move', { destination_slot, display_id }),

  canSetMovieMode: (socket: SocketService, display: DisplayRecord) => {
    const smoothable = display.data.smoothable ?? false;
    return (
      socket.hasMovieModeFeature &&
      socket.currentUser.enableMovieMode &&
      smoothable &&
      socket.canControlDisplay(display)
    );
  },
  /** Movie mode delays the picture, so that it runs evenly. */
  toggleMovieMode: (socket: SocketService, { data, id }: DisplayRecord) =>
    socket.streamSmoothness(data.smoothness ? 0 : MOVIE_DELAY_MS, id),
  streamSmoothness: (socket: SocketService, smoothness: number, display_id: string) =>
    socket.request('stream_smoothness', { display_id, smoothness }),

  setStreamSource: async (socket: SocketService, source: Source) => {
    const { myDisplay } = socket;
    if (!myDisplay || !socket.hasSetStreamSourceFeature) return undefined;
    return socket.request('set_stream_source', { display_id: myDisplay.id, source });
  },

  canSetVolume: (socket: SocketService, display: DisplayRecord) => {
    const audible = display.data.has_audio ?? false;
    return !socket.roomMute && socket.hasVolumeFeature && audible && socket.canControlDisplay(display);
  },
  setVolume: (socket: SocketService, volume: number, display_id: string) =>
    socket.request('set_volume', { display_id, volume }),
  setMute: (socket: SocketService, mute: boolean, display_id: string) =>
    socket.request('set_mute', { display_id, mute }),

  // WebRTC and statistics

  sendWebRTCMessage: (socket: SocketService, display_id: string, data: object) =>
    socket.request('webrtc_message', { data, display_id }),
  sendStreamNetworkStats: (socket: SocketService, display_id: string, stats: object) =>
    socket.request('stream_network_stats', { display_id, stats }, true),
  subscribeToStreamStats: (socket: SocketService, display_id: string) =>
    socket.request('stream_stats_subscribe', { display_id }),
  unsubscribeFromStreamStats: (socket: SocketService, display_id: string) =>
    socket.request('stream_stats_unsubscribe', { display_id }),
};
