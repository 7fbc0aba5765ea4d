import type { ToolbarPosition } from '../../../lib/enums/index.ts';
import type PlatformService from '../index.ts';
import type { FileKind, ImageCache, OpaqueFile, Transfers } from '../files.ts';
import { createBrowserHost } from './browser/index.ts';
import type { PhoneFace } from './shells/capacitor.ts';
import type { PackagedAppFace } from './shells/chrome.ts';
import type { DesktopFace } from './shells/electron.ts';

/** The phone shell, the desktop shell, the packaged browser app and a plain browser page. */
export type Wrapper = 'capacitor' | 'electron' | 'chrome' | 'browser';

/**
 * Everything that differs between the shells, as operations by intent; `PlatformService` alone calls them.
 * The plain browser answers them all. Another shell takes these answers over and replaces what it does better.
 */
export interface Host {
  wrapper: Wrapper;
  /** Installed, and not started by a developer. */
  packaged: boolean;
  /** The computer under the desktop shell. */
  computer: { architecture: string; environment: Record<string, string | undefined> };
  /** Runs once, while `PlatformService` is being created: finds out what device this is, and follows its events. */
  start: () => void;
  window: WindowOperations;
  files: FileOperations;
  pictures: PictureOperations;
  system: SystemOperations;
}

/** The application's own window. A shell does nothing where one of these has no meaning. */
export interface WindowOperations {
  /** Also brings it to the front. */
  show: () => void;
  hide: () => void;
  minimize: () => void;
  unminimize: () => void;
  maximize: () => void;
  unmaximize: () => void;
  setAlwaysOnTop: (on: boolean) => void;
  /** Lets the window follow the pointer until its button is released. */
  drag: () => void;
  /** Keeps a small window at the edge of the display. */
  snap: (on: boolean) => void;
  /** The small view in a corner, and the way back. */
  shrink: () => void;
  unshrink: () => void;
  resizeToolbar: (toolbar: ToolbarShape) => void;
  unToolbar: () => void;
  isFullscreen: () => boolean;
  /** Ends when the wish is passed on; `fullscreenChanged` of `PlatformService` tells when it is fulfilled. */
  setFullscreen: (on: boolean) => Promise<void>;
  lockOrientation: (orientation: string) => void;
  unlockOrientation: () => void;
  /** The display with the window's top left corner. Null where the page can't know. */
  getDisplayId: () => number | null;
  /** Moves the window off the display that is shared. False: it wasn't there. */
  leaveSharedDisplay: () => Promise<boolean>;
}

export interface ToolbarShape {
  width: number;
  height: number;
  /** The window is a toolbar already, and stays where it is. */
  resizeOnly: boolean;
  position?: ToolbarPosition;
}

export interface FileOperations {
  /** Null when the user picks nothing. */
  pick: (kind: FileKind, multiple: boolean) => Promise<OpaqueFile[] | null>;
  /** An address that an element of the page can show. */
  getSrc: (file: OpaqueFile) => Promise<string>;
  getName: (file: OpaqueFile) => Promise<string>;
  /** MD5, in hexadecimal digits. */
  getHash: (file: OpaqueFile) => Promise<string>;
  /** The first bytes, or all of them. */
  read: (file: OpaqueFile, byteCount?: number) => Promise<Blob>;
  getSize: (file: OpaqueFile) => Promise<number>;
  /** In milliseconds since 1970. */
  getModifiedAt: (file: OpaqueFile) => Promise<number>;
  /** A text for saved playlists. Null where a file can't be found again after a restart. */
  serialize: (file: OpaqueFile) => string | null;
  deserialize: (text: string) => Promise<OpaqueFile | null>;
  /** Where a file lies that the user dropped on the window. */
  getPath: (file: File) => string;
  /** Removes the copies of picked videos that some phones need. */
  cleanLocalVideos: () => Promise<void>;
  /** Null where the shell can't write files by itself. */
  transfers: Transfers | null;
  imageCache: ImageCache | null;
}

export interface PictureOperations {
  /** A picture of the display that this client shares. Null where the page can't take one. */
  captureSharedDisplay: (delay: number) => Promise<Blob | null>;
  /** Saves without a question where the shell keeps pictures. False: the user was asked, and said no. */
  saveScreenshot: (fileName: string, url: string) => Promise<boolean>;
  /** Saves where the user wishes. False: the user said no. Null where images go the way of screenshots. */
  saveImage: ((fileName: string, dataUrl: string) => Promise<boolean>) | null;
  copy: (dataUrl: string) => Promise<void>;
}

export interface SystemOperations {
  /** Opens a checked address outside the client. */
  open: (address: string) => void;
  copyText: (text: string) => Promise<void>;
  /** Offers a file, by its path or data URL, to the device's other applications. */
  share: (file: string) => Promise<void>;
  hideSplash: () => void;
  setOpenAtLogin: (on: boolean) => void;
  /** Tells other programs of the computer that a room is in use. */
  markActive: (active: boolean) => void;
  /** What the application's icon offers. */
  setRoomShortcuts: (rooms: { id: string | null; name: string }[]) => void;
  /** Whether cameras may be used. Some systems only tell by naming them in the list of devices. */
  mayUseCameras: (areListed: boolean) => Promise<boolean>;
}

export type CreateHost = (platform: PlatformService) => Host;

declare global {
  /** Put into the page by the shell around it, before the client starts. A plain browser has none. */
  var duruHost: DesktopFace | PhoneFace | PackagedAppFace | undefined;
}

/** Each shell's operations are in the file of its name, which nobody else loads. */
const SHELLS = import.meta.glob<{ createHost: CreateHost }>('./shells/*.ts');

export let createHost: CreateHost = createBrowserHost;

/** Runs before the client starts. A plain browser has nothing to wait for. */
export async function loadShell() {
  const load = globalThis.duruHost && SHELLS[`./shells/${globalThis.duruHost.shell}.ts`];
  createHost = load ? (await load()).createHost : createBrowserHost;
}

/** Shells show the client in one window only. */
export const runsInTab = () => globalThis.duruHost === undefined;
