import type { Screen } from '../../../models/room.ts';
import { booleanP } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';

const QUADRANTS = ['Top Left', 'Top Right', 'Bottom Left', 'Bottom Right'];

const coversOne = (screens: number[]) => screens.length === 1;

/** The screens of the room, and the quarters that one screen can be split into. */
export const state = {
  portraitMode: { key: 'portrait_mode', shape: booleanP, empty: false },
  quadrants: { key: 'quadrants', shape: booleanP, empty: false },
  enableQuadrantsBox: { key: 'enable_quadrants', shape: booleanP, empty: null },
};

export const getters = {
  isMultiDisplay: (room: Room) => room.room?.multipleBoxes ?? false,
  isRoomCombination: (room: Room) => room.room?.isRoomCombination ?? false,

  enableQuadrants: (room: Room) => room.enableQuadrantsBox ?? room.currentUser.enableQuadrants,
  isQuadrants: (room: Room) =>
    !room.isMultiDisplay && (room.quadrants || (room.hasFlexibleQuadrantsFeature && room.enableQuadrants)),
  /** Whether the room's settings offer to split the screen; newer boxes split it by themselves. */
  hasQuadrants: (room: Room) =>
    !room.isMultiDisplay && room.enableQuadrants && room.hasQuadrantsFeature && !room.hasFlexibleQuadrantsFeature,
  anyQuadrants: (room: Room) => {
    const controls = Object.values(room.controlList ?? {});
    return room.isQuadrants && [...room.displays.map(({ screens }) => screens), ...controls].some(coversOne);
  },

  /** In a room whose screen is split, its quarters. */
  screens: (room: Room): Screen[] => {
    const screens = room.room?.screens ?? [];
    if (!room.isQuadrants) return screens;
    const supports_vp9 = screens[0]?.supports_vp9 ?? false;
    return QUADRANTS.map((screen_name, index) => ({ room_position: index + 1, screen_name, supports_vp9 }));
  },
  screenCount: (room: Room) => room.screens.length,
  firstFreePreviewScreen: (room: Room) =>
    (room.isQuadrants && room.screens.find(({ room_position }) => !room.screenDisplay(room_position))) || null,
};

export const methods = {
  isDisplayQuadrant: (room: Room, id: string | null | undefined) => {
    const display = room.getStreamDisplay(id);
    return room.isQuadrants && display !== null && coversOne(display.screens);
  },
  setQuadrants: (room: Room, quadrants: boolean, timeout: number) =>
    room.request('set_quadrants', { quadrants, timeout }),
};
