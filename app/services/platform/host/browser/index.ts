import type { CreateHost } from '../index.ts';
import { setUpBrowser } from './device.ts';
import { createFileOperations } from './files.ts';
import { films } from './films.ts';
import { pictures } from './pictures.ts';
import { system } from './system.ts';
import { pageWindow } from './window.ts';

export const createBrowserHost: CreateHost = (platform) => ({
  wrapper: 'browser',
  packaged: false,
  computer: { architecture: '', environment: {} },
  start: () => setUpBrowser(platform),
  window: pageWindow,
  files: createFileOperations(platform.logger),
  pictures,
  system,
  windowControls: null,
  alertWindow: null,
  programs: null,
  ports: null,
  capture: null,
  displays: null,
  modules: null,
  receivers: null,
  logs: null,
  films,
  mediaServer: null,
  tray: null,
  extensionServer: null,
  usb: null,
  rights: null,
  wifi: null,
  newBoxes: null,
  beacons: null,
  getLocalAddress: null,
  screenPlugins: null,
  takePhoneLogs: null,
});
