import { protectionP } from '../../../lib/validation/tolerant.ts';
import type SocketService from '../index.ts';
import { maySee, type DisplayRecord } from './displays.ts';

/** Screenshots of displays, and the privacy mode that prevents them. */
export const state = {
  /** Whether the privacy mode of the whole room is on. Newer boxes have one for each display instead. */
  privacyMode: { key: 'privacy_mode', shape: protectionP, empty: false },
};

export const getters = {
  hasRoomPrivacyMode: (socket: SocketService) =>
    !socket.hasDisplayPrivacyModeFeature && socket.currentUser.enablePrivacyMode,
  /**
   * Is true when a screenshot of at least one display is impossible, because the display is private, hidden or not
   * ready yet.
   */
  hasPrivateScreens: (socket: SocketService) =>
    socket.displays.some((display) => !socket.displayScreenshotAvailable(display)),

  activeAppletScreenshotAvailable: (socket: SocketService) => {
    const { activeApplet } = socket;
    if (!socket.canScreenshotApplet || !activeApplet || activeApplet.hidden) return false;
    const secret = socket.privacyMode || socket.displays.some(({ data }) => data.privacy_mode);
    return activeApplet.applet_config?.enable_screenshot === true && !secret;
  },
  screenshotAvailable: (socket: SocketService) =>
    socket.activeAppletScreenshotAvailable
      ? 1
      : socket.displays.filter((display) => socket.displayScreenshotAvailable(display)).length,
  firstScreenshotAvailable: (socket: SocketService) =>
    socket.activeAppletScreenshotAvailable
      ? null
      : (socket.displays.find((display) => socket.displayScreenshotAvailable(display)) ?? null),
};

export const methods = {
  displayScreenshotAvailable: (socket: SocketService, display: DisplayRecord) => {
    if (socket.displayHidden(display) || !socket.displayReady(display)) return false;
    if (socket.displayBelongsToMe(display) && socket.hasScreenshotSelfFeature) return true;
    return !(socket.hasDisplayPrivacyModeFeature ? display.data.privacy_mode : socket.privacyMode);
  },
  mayCaptureScreen: (socket: SocketService, roomPosition: number) => {
    const display = socket.screenDisplay(roomPosition);
    return display !== null && socket.displayScreenshotAvailable(display);
  },

  canSetPrivacyMode: (socket: SocketService, display: DisplayRecord) => {
    if (!socket.hasDisplayPrivacyModeFeature || !socket.currentUser.enablePrivacyMode) return false;
    const own = socket.hasSameUserPrivacyModeFeature
      ? socket.displayStartedByUser(display)
      : socket.displayBelongsToMe(display);
    return own && maySee(socket, display) && socket.canStopDisplay(display);
  },
  togglePrivacyMode: (socket: SocketService, { data, id }: DisplayRecord) =>
    socket.setDisplayPrivacyMode(!data.privacy_mode, id),
  setDisplayPrivacyMode: (socket: SocketService, privacy_mode: boolean, display_id: string) =>
    socket.request('set_privacy_mode', { display_id, privacy_mode, version: 2 }),

  getScreenshot: (socket: SocketService, delay: number, display_id: string | undefined, screen: number | undefined) => {
    const olderVersion = socket.hasQuadrantsFeature ? 3 : 1;
    const version = socket.canScreenshotApplet ? 4 : olderVersion;
    return socket.request('get_screenshot', { delay, display_id, screen, version });
  },
};
