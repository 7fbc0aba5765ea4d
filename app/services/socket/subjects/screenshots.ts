import { booleanP } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { maySee, type DisplayRecord } from './displays.ts';

/** Whose picture may be taken. */
export const state = {
  /** Newer boxes have a privacy mode for each display instead. */
  privacyMode: { key: 'privacy_mode', shape: booleanP, empty: false },
};

export const getters = {
  hasRoomPrivacyMode: (room: Room) => !room.hasDisplayPrivacyModeFeature && room.currentUser.enablePrivacyMode,
  /** Something is shown whose picture may not be taken. */
  hasPrivateScreens: (room: Room) => room.displays.some((display) => !room.displayScreenshotAvailable(display)),

  activeAppletScreenshotAvailable: (room: Room) => {
    const { activeApplet } = room;
    if (!room.canScreenshotApplet || !activeApplet || activeApplet.hidden) return false;
    const secret = room.privacyMode || room.displays.some(({ data }) => data.privacy_mode);
    return activeApplet.applet_config?.enable_screenshot === true && !secret;
  },
  screenshotAvailable: (room: Room) =>
    room.activeAppletScreenshotAvailable
      ? 1
      : room.displays.filter((display) => room.displayScreenshotAvailable(display)).length,
  firstScreenshotAvailable: (room: Room) =>
    room.activeAppletScreenshotAvailable
      ? null
      : (room.displays.find((display) => room.displayScreenshotAvailable(display)) ?? null),
};

export const methods = {
  displayScreenshotAvailable: (room: Room, display: DisplayRecord) => {
    if (room.displayHidden(display) || !room.displayReady(display)) return false;
    if (room.displayBelongsToMe(display) && room.hasScreenshotSelfFeature) return true;
    return !(room.hasDisplayPrivacyModeFeature ? display.data.privacy_mode : room.privacyMode);
  },
  mayCaptureScreen: (room: Room, roomPosition: number) => {
    const display = room.screenDisplay(roomPosition);
    return display !== null && room.displayScreenshotAvailable(display);
  },

  canSetPrivacyMode: (room: Room, display: DisplayRecord) => {
    if (!room.hasDisplayPrivacyModeFeature || !room.currentUser.enablePrivacyMode) return false;
    const own = room.hasSameUserPrivacyModeFeature
      ? room.displayStartedByUser(display)
      : room.displayBelongsToMe(display);
    return own && maySee(room, display) && room.canStopDisplay(display);
  },
  togglePrivacyMode: (room: Room, { data, id }: DisplayRecord) => room.setDisplayPrivacyMode(!data.privacy_mode, id),
  setDisplayPrivacyMode: (room: Room, privacy_mode: boolean, display_id: string) =>
    room.request('set_privacy_mode', { display_id, privacy_mode, version: 2 }),

  getScreenshot: (room: Room, delay: number, display_id: string | undefined, screen: number | undefined) => {
    const olderVersion = room.hasQuadrantsFeature ? 3 : 1;
    const version = room.canScreenshotApplet ? 4 : olderVersion;
    return room.request('get_screenshot', { delay, display_id, screen, version });
  },
};
