import { DisplayType } from '../../../lib/enums/index.ts';
import {
  amountP,
  booleanP,
  ifMissingP,
  fieldsP,
  objectP,
  stringP,
  textP,
  unknownP,
  type Validated,
  wordsP,
} from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { tolerantListP, tolerantMapP, maybeP, protectionP } from '../../../lib/validation/tolerant.ts';
import { keptField, message } from '../subject.ts';
import { dropVideoFiles } from './content.ts';

type MaybeId = string | null | undefined;
type Screens = number[] | undefined;

const personP = fieldsP({ id: maybeP(textP), name: maybeP(wordsP()), presenter: maybeP(booleanP) });

/** An item of the queue that a display plays. */
const playedItemP = fieldsP({
  id: maybeP(textP),
  original_mime: maybeP(stringP),
  title: maybeP(wordsP()),
  type: maybeP(stringP),
});
export type PlayedItem = Validated<typeof playedItemP>;

/** The fields that only displays with played content have. */
const playedP = {
  buffering: maybeP(booleanP),
  can_go_next: maybeP(booleanP),
  can_go_previous: maybeP(booleanP),
  duration: maybeP(amountP),
  has_subtitles: maybeP(booleanP),
  local_video_type: maybeP(stringP),
  position: maybeP(amountP),
  queue: maybeP(tolerantListP(playedItemP)),
  queue_length: maybeP(amountP),
  queue_position: maybeP(amountP),
  seekable: maybeP(booleanP),
  session_id: maybeP(textP),
  subtitles: maybeP(booleanP),
  title: maybeP(wordsP()),
  video: maybeP(playedItemP),
  video_id: maybeP(textP),
};

const displayP = fieldsP({
  id: textP,
  type: stringP,
  // A box with a single screen may leave `screens` out.
  screens: ifMissingP([1], tolerantListP(amountP)),
  client: ifMissingP(
    {},
    fieldsP({
      id: maybeP(textP),
      name: maybeP(wordsP()),
      presenter: maybeP(booleanP),
      user_id: maybeP(textP),
      user_type: maybeP(stringP),
    }),
  ),
  data: ifMissingP(
    {},
    fieldsP({
      ...playedP,
      ending: maybeP(booleanP),
      frozen: maybeP(booleanP),
      has_audio: maybeP(booleanP),
      has_stats: maybeP(booleanP),
      hibernating: maybeP(booleanP),
      hidden: maybeP(protectionP),
      initialised: maybeP(booleanP),
      mute: maybeP(booleanP),
      playing: maybeP(booleanP),
      port_check_results: maybeP(tolerantMapP(objectP({ value: maybeP(booleanP) }))),
      preview_secure_url: maybeP(stringP),
      preview_url: maybeP(stringP),
      privacy_mode: maybeP(protectionP),
      ready: maybeP(booleanP),
      smoothable: maybeP(booleanP),
      smoothness: maybeP(amountP),
      source: maybeP(stringP),
      stream: maybeP(stringP),
      streamer: maybeP(personP),
      volume: maybeP(amountP),
      widget_config: maybeP(fieldsP({ type: maybeP(stringP), data: maybeP(fieldsP({ title: maybeP(wordsP()) })) })),
    }),
  ),
});

/** Something that is shown on one or more screens of the room, such as a share or a video. */
export type DisplayRecord = Omit<Validated<typeof displayP>, 'data'> & {
  data: Partial<Validated<typeof displayP>['data']>;
};

export interface Events {
  /** `isFirst` tells whether the list is the first one of its connection. */
  display_list: [isFirst: boolean];
  my_display_stopped: [];
  my_display_unhidden: [];
  transferring: [];
}

export const state = {
  /**
   * Is true while the box moves content, such as a share, to another place on the room's screens. The client then waits
   * before it shows anything new there, because that would get lost.
   */
  displayTransferring: {
    key: 'transferring',
    shape: booleanP,
    empty: false,
    changed: (socket: SocketService) => socket.trigger('transferring'),
  },
  displayList: { key: 'display_list', shape: tolerantListP<DisplayRecord>(displayP), empty: null, take: takeDisplays },
  displayListLastReceivedAt: keptField(performance.now()),
  /** Whether a film is on that this device has started. It can go on while the link is lost. */
  isOwnFilmOn: keptField(false),
  thumbnailUrls: { key: 'thumbnail_urls', shape: tolerantMapP(tolerantMapP(stringP)), empty: null },
};

export const roomLeft = (socket: SocketService) => void (socket.isOwnFilmOn = false);

function takeDisplays(socket: SocketService, list: DisplayRecord[] | null) {
  // `displayList` must not become null: this would mean that the box hasn't sent a list yet.
  const displays = list ?? [];
  const [first] = displays;
  if (first && socket.displayBelongsToMe(first) && isStream(first) && first.data.source !== 'camera') {
    if (!socket.platform.hasPermissionsToShare) {
      socket.showShareScreenPermissionsModal = true;
      return;
    }
  }
  if (!socket.displayTransferring) dropVideoFiles(socket, displays);
  const isFirst = socket.notReceivedDisplays;
  const before = socket.myDisplay;
  const wasHidden = socket.hidden;
  socket.displayList = displays;
  socket.isOwnFilmOn = socket.videoDisplays.some((display) => socket.displayStartedByMe(display));
  socket.checkMyWidgetsActive();
  socket.displayListLastReceivedAt = performance.now();
  if (wasHidden && socket.myDisplay && !socket.hidden) socket.trigger('my_display_unhidden');
  if (before && !socket.myDisplay) socket.trigger('my_display_stopped');
  socket.trigger('display_list', isFirst);
}

const isStream = ({ type }: DisplayRecord) => type === DisplayType.STREAM;

const ofType = (type: DisplayType) => (socket: SocketService) =>
  socket.displays.filter((display) => display.type === type);

/**
 * Returns false for a hidden stream, which is a preview of a student's screen, unless this user is a presenter. Returns
 * true for all other displays.
 */
export const maySee = (socket: SocketService, display: DisplayRecord) =>
  !socket.displayHidden(display) || socket.currentUser.isPresenter;

export const getters = {
  displays: (socket: SocketService) => socket.displayList ?? [],
  streamDisplays: ofType(DisplayType.STREAM),
  videoDisplays: ofType(DisplayType.VIDEO),
  widgetDisplays: ofType(DisplayType.WIDGET),
  visibleDisplays: (socket: SocketService) =>
    socket.streamDisplays.filter((display) => !socket.displayHidden(display) || socket.displayBelongsToMe(display)),

  displayCount: (socket: SocketService) => socket.displays.length,
  noDisplays: (socket: SocketService) => socket.displayCount === 0,
  receivedDisplays: (socket: SocketService) => socket.displayList !== null,
  notReceivedDisplays: (socket: SocketService) => !socket.receivedDisplays,

  /**
   * All streams of this client, including those that hibernate: paused shares that were set aside for another share.
   */
  myDisplays: (socket: SocketService) => socket.getDeviceDisplays(socket.id),
  myDisplay: (socket: SocketService) => socket.getDeviceDisplay(socket.id),
  myWidgetDisplay: (socket: SocketService) => socket.getDeviceDisplayWidget(socket.id),

  hasStoppableDisplays: (socket: SocketService) => socket.displays.some((display) => socket.canStopDisplay(display)),
  /** Is true when content covers all screens of the room, and this user may stop none of it. */
  noStartableScreens: (socket: SocketService) => {
    const covered = socket.displays.flatMap(({ screens }) => screens).length;
    return !socket.noDisplays && !socket.hasStoppableDisplays && covered === socket.screenCount;
  },
  notStartable: (socket: SocketService) => socket.notInControl || socket.noStartableScreens || socket.signageLock,
  /** Videos and widgets need the whole screen, so a student who controls only some quarters can't start them. */
  notVideoableOrWidgetable: (socket: SocketService) =>
    socket.notStartable || (socket.isQuadrants && !socket.inPresenterControl && socket.myControls.length < 4),

  stoppable: (socket: SocketService) => {
    if (socket.noDisplays && socket.noControls && !socket.activeApplet) return false;
    if (socket.currentUser.isPresenter && !socket.presenterLock) return true;
    return socket.hasStoppableDisplays || socket.activeApplet !== null;
  },
  notStoppable: (socket: SocketService) => !socket.stoppable,
};

const find = (displays: DisplayRecord[], test: (display: DisplayRecord) => boolean) => displays.find(test) ?? null;

export const methods = {
  getStreamDisplay: (socket: SocketService, id: MaybeId) => find(socket.streamDisplays, (display) => display.id === id),
  getVideoDisplay: (socket: SocketService, id: MaybeId) => find(socket.videoDisplays, (display) => display.id === id),
  getWidgetDisplay: (socket: SocketService, id: MaybeId) => find(socket.widgetDisplays, (display) => display.id === id),
  screenDisplay: (socket: SocketService, roomPosition: number) =>
    find(socket.displays, ({ screens }) => screens.includes(roomPosition)),

  // Owner and state

  /** A stream belongs to the device that sends it, even if a presenter has started it from another device. */
  displayBelongsToDevice: (_: SocketService, id: MaybeId, { client, data, type }: DisplayRecord) => {
    if (!id || type === DisplayType.VIDEO) return false;
    const owner = type === DisplayType.STREAM ? (data.streamer?.id ?? client.id) : client.id;
    return owner === id;
  },
  displayBelongsToMe: (socket: SocketService, display: DisplayRecord) =>
    socket.displayBelongsToDevice(socket.id, display),
  displayStartedByMe: (socket: SocketService, { client }: DisplayRecord) =>
    socket.id !== null && client.id === socket.id,
  /** Whether the display shows something of this device: its own share or clock, or a film that it has started. */
  displayIsMine: (socket: SocketService, display: DisplayRecord) =>
    display.type === DisplayType.VIDEO ? socket.displayStartedByMe(display) : socket.displayBelongsToMe(display),
  /** Also counts what the user has started on another device, or before they loaded the page anew. */
  displayStartedByUser: (socket: SocketService, display: DisplayRecord) => {
    const { name, user_id, user_type } = display.client;
    const { currentUser } = socket;
    if (socket.displayStartedByMe(display)) return true;
    if (user_type !== currentUser.userType || user_id !== currentUser.boxUserId) return false;
    // All guests of a lesson have the same code, and all who came by a link the same name. A film goes on without its
    // device, so somebody must be able to stop it. Anything else ends with its device, so this one isn't the user's.
    return !currentUser.isGuest || (display.type === DisplayType.VIDEO && name === currentUser.name);
  },

  displayHibernating: (_: SocketService, display: DisplayRecord) =>
    isStream(display) && display.data.hibernating === true,
  displayFrozen: (_: SocketService, display: DisplayRecord) => isStream(display) && display.data.frozen === true,
  displayHidden: (_: SocketService, display: DisplayRecord) => isStream(display) && display.data.hidden === true,
  displayReady: (_: SocketService, { data }: DisplayRecord) => data.ready === true,
  displayIsDeviceActive: (socket: SocketService, id: MaybeId, display: DisplayRecord) =>
    socket.displayBelongsToDevice(id, display) && !socket.displayHibernating(display),
  displayIsMyActiveStream: (socket: SocketService, display: DisplayRecord) =>
    isStream(display) && socket.displayIsDeviceActive(socket.id, display),

  getDeviceDisplay: (socket: SocketService, id: MaybeId) =>
    find(socket.streamDisplays, (display) => socket.displayIsDeviceActive(id, display)),
  getDeviceDisplayWidget: (socket: SocketService, id: MaybeId) =>
    find(socket.widgetDisplays, (display) => socket.displayIsDeviceActive(id, display)),
  getDeviceDisplays: (socket: SocketService, id: MaybeId) =>
    socket.streamDisplays.filter((display) => socket.displayBelongsToDevice(id, display)),

  // The user's rights

  /**
   * Users may stop what they have started, and the share of their own device. Presenters may also stop what others have
   * started, but while the presenter lock is on, only what students have started.
   */
  canStopDisplay: (socket: SocketService, display: DisplayRecord) => {
    if (socket.displayStartedByUser(display) || socket.displayBelongsToMe(display)) return true;
    return socket.currentUser.isPresenter && (!socket.presenterLock || display.client.presenter === false);
  },
  canControlDisplay: (socket: SocketService, display: DisplayRecord) =>
    !socket.displayHibernating(display) && maySee(socket, display) && socket.canStopDisplay(display),
  /** Is true when the screen is free, or when this user may stop what it shows. */
  mayTakeScreen: (socket: SocketService, roomPosition: number) => {
    const display = socket.screenDisplay(roomPosition);
    return !display || socket.canStopDisplay(display);
  },

  // Clearing displays

  /** Clears these screens, or the whole room when no screens are given. */
  displayNone: async (socket: SocketService, screens?: Screens) => {
    if (!screens) socket.stream.end(socket.myDisplays);
    await socket.revokeControl(screens);
    await socket.displayNoneWithoutRevoking(screens);
  },
  displayNoneWithoutRevoking: async (socket: SocketService, screens?: Screens) => {
    await socket.readyToDisplay();
    await socket.request('display_none', { screens, version: socket.hasQuadrantsFeature ? 2 : 1 });
  },
  /**
   * Takes a display off the room's screens. If it is this device's own share, the client first ends the capture, and
   * then asks the box.
   */
  takeOff: (socket: SocketService, display: DisplayRecord) =>
    isStream(display) && socket.displayBelongsToMe(display)
      ? socket.stream.takeOff([display])
      : socket.displayNone(display.screens),
  stopMyDisplay: (socket: SocketService) => socket.stream.takeOff(),
  stopMyDisplays: (socket: SocketService) => socket.stream.takeOff(socket.myDisplays),
};

export const messages = {
  /** This message only goes to the log. The displays themselves come with the `state` message. */
  display: message(unknownP, () => {}),
};
