import type { WindowOperations } from '../index.ts';

const nothing = () => {};
const isFullscreen = () => document.fullscreenElement !== null;

let entering = Promise.resolve();
async function setFullscreen(on: boolean) {
  if (on && !isFullscreen()) return (entering = document.documentElement.requestFullscreen());
  await entering.catch(nothing);
  if (!on && isFullscreen()) await document.exitFullscreen();
}

/** In a plain browser, the client can only enter and leave full screen. The other operations do nothing. */
export const pageWindow: WindowOperations = {
  isFullscreen,
  setFullscreen,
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
