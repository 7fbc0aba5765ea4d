import type { WindowOperations } from '../index.ts';

const nothing = () => {};
/** Browsers on iPhones have no full screen for pages, and don't know this property. */
const getIsFullscreen = () => Boolean(document.fullscreenElement);

let entering = Promise.resolve();
async function setFullscreen(on: boolean) {
  if (on && !getIsFullscreen()) return (entering = document.documentElement.requestFullscreen());
  await entering.catch(nothing);
  if (!on && getIsFullscreen()) await document.exitFullscreen();
}

/** In a plain browser, the client can only enter and leave full screen. The other operations do nothing. */
export const pageWindow: WindowOperations = {
  getIsFullscreen,
  setFullscreen,
  getWindowHandle: () => Promise.resolve(null),
  getAppDisplayId: () => Promise.resolve(null),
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
