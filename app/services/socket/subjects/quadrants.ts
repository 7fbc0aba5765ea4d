import type { Screen } from '../../../models/room.ts';
import { booleanP } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';

const QUADRANTS = ['Top Left', 'Top Right', 'Bottom Left', 'Bottom Right'];

const coversOne = (screens: number[]) => screens.length === 1;

/** The screens of the room, and the quarters that one screen can be split into. */
export const state = {
  portraitMode: { key: 'portrait_mode', shape: booleanP, empty: false },
  quadrants: { key: 'quadrants', shape: booleanP, empty: false },
  enableQuadrantsBox: { key: 'enable_quadrants', shape: booleanP, empty: null },
};

export const getters = {
  isMultiDisplay: (socket: SocketService) => socket.room?.multipleBoxes ?? false,
  isRoomCombination: (socket: SocketService) => socket.room?.isRoomCombination ?? false,

  enableQuadrants: (socket: SocketService) => socket.enableQuadrantsBox ?? socket.currentUser.enableQuadrants,
  isQuadrants: (socket: SocketService) =>
    !socket.isMultiDisplay && (socket.quadrants || (socket.hasFlexibleQuadrantsFeature && socket.enableQuadrants)),
  /**
   * Is true when the room's settings have a switch for splitting the screen. Newer boxes split the screen by
   * themselves.
   */
  hasQuadrants: (socket: SocketService) =>
    !socket.isMultiDisplay &&
    socket.enableQuadrants &&
    socket.hasQuadrantsFeature &&
    !socket.hasFlexibleQuadrantsFeature,
  anyQuadrants: (socket: SocketService) => {
    const controls = Object.values(socket.controlList ?? {});
    return socket.isQuadrants && [...socket.displays.map(({ screens }) => screens), ...controls].some(coversOne);
  },

  /**
   * Whether the user is asked on which displays to show something. This is so in rooms with several boxes, for users
   * with the rights of a presenter.
   */
  asksForDisplays: (socket: SocketService) => socket.inPresenterControl && socket.isMultiDisplay,

  /** The screens of the room. While `isQuadrants` is true, these are the four quarters of its only screen. */
  screens: (socket: SocketService): Screen[] => {
    const screens = socket.room?.screens ?? [];
    if (!socket.isQuadrants) return screens;
    const supports_vp9 = screens[0]?.supports_vp9 ?? false;
    return QUADRANTS.map((screen_name, index) => ({ room_position: index + 1, screen_name, supports_vp9 }));
  },
  screenCount: (socket: SocketService) => socket.screens.length,
  firstFreePreviewScreen: (socket: SocketService) =>
    (socket.isQuadrants && socket.screens.find(({ room_position }) => !socket.screenDisplay(room_position))) || null,
};

export const methods = {
  /** The names of the screens with these numbers, as users read them. */
  namesOf: (socket: SocketService, screens: number[]) =>
    screens
      .map((position) => {
        const screen = socket.screens.find(({ room_position }) => room_position === position);
        return screen?.screen_name || `Display ${position}`;
      })
      .join(' + '),

  /**
   * Whether the user is asked on which screens to share. A long press asks for a quarter of a single screen. When one
   * quarter is in use, every press does.
   */
  asksWhereToShare: (socket: SocketService, longPress = false) => {
    const { anyQuadrants, asksForDisplays, inPresenterControl, isQuadrants } = socket;
    return asksForDisplays || (inPresenterControl && isQuadrants && (longPress || anyQuadrants));
  },
  isDisplayQuadrant: (socket: SocketService, id: string | null | undefined) => {
    const display = socket.getStreamDisplay(id);
    return socket.isQuadrants && display !== null && coversOne(display.screens);
  },
  setQuadrants: (socket: SocketService, quadrants: boolean, timeout: number) =>
    socket.request('set_quadrants', { quadrants, timeout }),
};
