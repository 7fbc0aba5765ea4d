import { DisplayType } from '../../../lib/enums/index.ts';
import { booleanP, objectP, stringP, unknownP, type Validated } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { amountP, fallbackP, fieldsP, listP, mapP, maybeP, textP } from '../shapes.ts';
import { keptField, message } from '../subject.ts';
import { dropVideoFiles } from './content.ts';

type MaybeId = string | null | undefined;
type Screens = number[] | undefined;

const personP = fieldsP({ id: maybeP(textP), name: maybeP(textP), presenter: maybeP(booleanP) });

/** An item of the queue that a display plays. */
const playedItemP = fieldsP({
  id: maybeP(textP),
  original_mime: maybeP(stringP),
  title: maybeP(textP),
  type: maybeP(stringP),
});
export type PlayedItem = Validated<typeof playedItemP>;

/** What only displays have that play content. */
const playedP = {
  buffering: maybeP(booleanP),
  can_go_next: maybeP(booleanP),
  can_go_previous: maybeP(booleanP),
  duration: maybeP(amountP),
  has_subtitles: maybeP(booleanP),
  local_video_type: maybeP(stringP),
  position: maybeP(amountP),
  queue: maybeP(listP(playedItemP)),
  queue_length: maybeP(amountP),
  queue_position: maybeP(amountP),
  seekable: maybeP(booleanP),
  session_id: maybeP(textP),
  subtitles: maybeP(booleanP),
  title: maybeP(textP),
  video: maybeP(playedItemP),
  video_id: maybeP(textP),
};

const displayP = fieldsP({
  id: textP,
  type: stringP,
  // A box with a single display may not name it.
  screens: fallbackP([1], listP(amountP)),
  client: fallbackP(
    {},
    fieldsP({
      id: maybeP(textP),
      name: maybeP(textP),
      presenter: maybeP(booleanP),
      user_id: maybeP(textP),
      user_type: maybeP(stringP),
    }),
  ),
  data: fallbackP(
    {},
    fieldsP({
      ...playedP,
      ending: maybeP(booleanP),
      frozen: maybeP(booleanP),
      has_audio: maybeP(booleanP),
      has_stats: maybeP(booleanP),
      hibernating: maybeP(booleanP),
      hidden: maybeP(booleanP),
      initialised: maybeP(booleanP),
      mute: maybeP(booleanP),
      playing: maybeP(booleanP),
      port_check_results: maybeP(mapP(objectP({ value: maybeP(booleanP) }))),
      preview_secure_url: maybeP(stringP),
      preview_url: maybeP(stringP),
      privacy_mode: maybeP(booleanP),
      ready: maybeP(booleanP),
      smoothable: maybeP(booleanP),
      smoothness: maybeP(amountP),
      source: maybeP(stringP),
      stream: maybeP(stringP),
      streamer: maybeP(personP),
      volume: maybeP(amountP),
      widget_config: maybeP(fieldsP({ type: maybeP(stringP), data: maybeP(fieldsP({ title: maybeP(textP) })) })),
    }),
  ),
});

/** What one or more of the room's screens show. */
export type DisplayRecord = Omit<Validated<typeof displayP>, 'data'> & {
  data: Partial<Validated<typeof displayP>['data']>;
};

export interface Events {
  display_list: [];
  my_display_stopped: [];
  my_display_unhidden: [];
  transferring: [];
}

export const state = {
  /** The box is moving displays. Whatever is shown on one meanwhile gets lost. */
  displayTransferring: {
    key: 'transferring',
    shape: booleanP,
    empty: false,
    changed: (room: Room) => room.trigger('transferring'),
  },
  displayList: { key: 'display_list', shape: listP<DisplayRecord>(displayP), empty: null, take: takeDisplays },
  displayListLastReceivedAt: keptField(performance.now()),
  thumbnailUrls: { key: 'thumbnail_urls', shape: mapP(mapP(stringP)), empty: null },
};

function takeDisplays(room: Room, list: DisplayRecord[] | null) {
  // Null would mean that the box has said nothing yet.
  const displays = list ?? [];
  const [first] = displays;
  if (first && room.displayBelongsToMe(first) && isStream(first) && first.data.source !== 'camera') {
    if (!room.platform.hasPermissionsToShare) {
      room.showShareScreenPermissionsModal = true;
      return;
    }
  }
  if (!room.displayTransferring) dropVideoFiles(room, displays);
  const before = room.myDisplay;
  const wasHidden = room.hidden;
  room.displayList = displays;
  room.checkMyWidgetsActive();
  room.displayListLastReceivedAt = performance.now();
  if (wasHidden && room.myDisplay && !room.hidden) room.trigger('my_display_unhidden');
  if (before && !room.myDisplay) room.trigger('my_display_stopped');
  room.trigger('display_list');
}

const isStream = ({ type }: DisplayRecord) => type === DisplayType.STREAM;

const ofType = (type: DisplayType) => (room: Room) => room.displays.filter((display) => display.type === type);

/** A hidden stream is a presenter's preview of a student. */
export const maySee = (room: Room, display: DisplayRecord) =>
  !room.displayHidden(display) || room.currentUser.isPresenter;

export const getters = {
  displays: (room: Room) => room.displayList ?? [],
  streamDisplays: ofType(DisplayType.STREAM),
  videoDisplays: ofType(DisplayType.VIDEO),
  widgetDisplays: ofType(DisplayType.WIDGET),
  visibleDisplays: (room: Room) =>
    room.streamDisplays.filter((display) => !room.displayHidden(display) || room.displayBelongsToMe(display)),

  displayCount: (room: Room) => room.displays.length,
  noDisplays: (room: Room) => room.displayCount === 0,
  receivedDisplays: (room: Room) => room.displayList !== null,
  notReceivedDisplays: (room: Room) => !room.receivedDisplays,

  /** With those that hibernate while another one is shown. */
  myDisplays: (room: Room) => room.getDeviceDisplays(room.id),
  myDisplay: (room: Room) => room.getDeviceDisplay(room.id),
  myWidgetDisplay: (room: Room) => room.getDeviceDisplayWidget(room.id),

  hasStoppableDisplays: (room: Room) => room.displays.some((display) => room.canStopDisplay(display)),
  /** Others fill the room, and this user may not stop them. */
  noStartableScreens: (room: Room) => {
    const covered = room.displays.flatMap(({ screens }) => screens).length;
    return !room.noDisplays && !room.hasStoppableDisplays && covered === room.screenCount;
  },
  notStartable: (room: Room) => room.notInControl || room.noStartableScreens || room.signageLock,
  /** Videos and widgets take the whole screen. */
  notVideoableOrWidgetable: (room: Room) =>
    room.notStartable || (room.isQuadrants && !room.inPresenterControl && room.myControls.length < 4),

  stoppable: (room: Room) => {
    if (room.noDisplays && room.noControls && !room.activeApplet) return false;
    if (room.currentUser.isPresenter && !room.presenterLock) return true;
    return room.hasStoppableDisplays || room.activeApplet !== null;
  },
  notStoppable: (room: Room) => !room.stoppable,
};

const find = (displays: DisplayRecord[], test: (display: DisplayRecord) => boolean) => displays.find(test) ?? null;

export const methods = {
  getStreamDisplay: (room: Room, id: MaybeId) => find(room.streamDisplays, (display) => display.id === id),
  getVideoDisplay: (room: Room, id: MaybeId) => find(room.videoDisplays, (display) => display.id === id),
  getWidgetDisplay: (room: Room, id: MaybeId) => find(room.widgetDisplays, (display) => display.id === id),
  screenDisplay: (room: Room, roomPosition: number) =>
    find(room.displays, ({ screens }) => screens.includes(roomPosition)),

  // Whose display it is

  /** A stream belongs to the device whose screen it shows, even when a presenter has started it. */
  displayBelongsToDevice: (_: Room, id: MaybeId, { client, data, type }: DisplayRecord) => {
    if (!id || type === DisplayType.VIDEO) return false;
    const owner = type === DisplayType.STREAM ? (data.streamer?.id ?? client.id) : client.id;
    return owner === id;
  },
  displayBelongsToMe: (room: Room, display: DisplayRecord) => room.displayBelongsToDevice(room.id, display),
  displayStartedByMe: (room: Room, { client }: DisplayRecord) => room.id !== null && client.id === room.id,
  displayStartedByUser: (room: Room, { client }: DisplayRecord) => {
    const { boxUserId, userType } = room.currentUser;
    return client.user_type === userType && client.user_id === boxUserId;
  },

  displayHibernating: (_: Room, display: DisplayRecord) => isStream(display) && display.data.hibernating === true,
  displayFrozen: (_: Room, display: DisplayRecord) => isStream(display) && display.data.frozen === true,
  displayHidden: (_: Room, display: DisplayRecord) => isStream(display) && display.data.hidden === true,
  displayReady: (_: Room, { data }: DisplayRecord) => data.ready === true,
  displayIsDeviceActive: (room: Room, id: MaybeId, display: DisplayRecord) =>
    room.displayBelongsToDevice(id, display) && !room.displayHibernating(display),
  displayIsMyActiveStream: (room: Room, display: DisplayRecord) =>
    isStream(display) && room.displayIsDeviceActive(room.id, display),

  getDeviceDisplay: (room: Room, id: MaybeId) =>
    find(room.streamDisplays, (display) => room.displayIsDeviceActive(id, display)),
  getDeviceDisplayWidget: (room: Room, id: MaybeId) =>
    find(room.widgetDisplays, (display) => room.displayIsDeviceActive(id, display)),
  getDeviceDisplays: (room: Room, id: MaybeId) =>
    room.streamDisplays.filter((display) => room.displayBelongsToDevice(id, display)),

  // What this user may do with it

  /** People stop what they started. Presenters stop the rest too, unless the lock protects a colleague. */
  canStopDisplay: (room: Room, display: DisplayRecord) => {
    if (room.displayStartedByUser(display) || room.displayBelongsToMe(display)) return true;
    return room.currentUser.isPresenter && (!room.presenterLock || display.client.presenter === false);
  },
  canControlDisplay: (room: Room, display: DisplayRecord) =>
    !room.displayHibernating(display) && maySee(room, display) && room.canStopDisplay(display),
  /** Nothing is shown there, or nothing that this user may not stop. */
  mayTakeScreen: (room: Room, roomPosition: number) => {
    const display = room.screenDisplay(roomPosition);
    return !display || room.canStopDisplay(display);
  },

  // Clearing displays

  /** Without screens the whole room goes dark. */
  displayNone: async (room: Room, screens?: Screens) => {
    await room.revokeControl(screens);
    await room.displayNoneWithoutRevoking(screens);
  },
  displayNoneWithoutRevoking: async (room: Room, screens?: Screens) => {
    await room.readyToDisplay();
    await room.request('display_none', { screens, version: room.hasQuadrantsFeature ? 2 : 1 });
  },
  stopMyDisplay: async (room: Room) => {
    if (room.myDisplay) await room.displayNone(room.myDisplay.screens);
  },
  stopMyDisplays: async (room: Room) => {
    const screens = room.myDisplays.flatMap((display) => display.screens);
    if (room.myDisplays.length > 0) await room.displayNone(screens);
  },
};

export const messages = {
  /** Said by older boxes; `state` tells the same. */
  display: message(unknownP, () => {}),
};
