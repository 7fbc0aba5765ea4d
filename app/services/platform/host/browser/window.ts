import type { WindowOperations } from '../index.ts';

const nothing = () => {};

/** In a plain browser, the client can only enter and leave full screen. The other operations do nothing. */
export const pageWindow: WindowOperations = {
  isFullscreen: () => document.fullscreenElement !== null,
  setFullscreen: (on) => (on ? document.documentElement.requestFullscreen() : document.exitFullscreen()),
  getHandle: () => Promise.resolve(null),
  getDisplayId: () => Promise.resolve(null),
  leaveSharedDisplay: () => Promise.resolve(false),
  show: nothing,
  hide: nothing,
  minimize: nothing,
  unminimize: nothing,
  maximize: nothing,
  unmaximize: nothing,
  drag: nothing,
  snap: nothing,
  become: nothing,
  lockOrientation: nothing,
  unlockOrientation: nothing,
};
