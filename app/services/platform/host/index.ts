import type { DesktopApi, Display, ExtensionEvent, Tray, UsbEvent } from '../../../../shells/desktop/api.ts';
import type { PackagedAppApi } from '../../../../shells/packaged/api.ts';
import type { PhoneApi } from '../../../../shells/phone/api.ts';
import type { Plugins } from '../../../../shells/phone/plugins.ts';
import { replaceTextStore, type KeyValueStore } from '../../../lib/device-storage/key-value-store.ts';
import { replaceSecretStore, type SecretStore } from '../../../lib/device-storage/secret-store.ts';
import type { ToolbarPosition } from '../../../lib/enums/index.ts';
import type Logger from '../../../lib/logger/index.ts';
import type { PathFacility } from '../../../lib/util/parseFilePath.ts';
import type { EmergencySyncPayload } from '../../sync/messages.ts';
import type { LogFolder } from '../../log-backup/runs.ts';
import type { BeaconScanner } from '../../bluetooth/scanner.ts';
import type { SpoofedRoom } from '../../socket/index.ts';
import type { Capture } from '../capture.ts';
import type { NativeModules } from '../modules.ts';
import type PlatformService from '../index.ts';
import type { Wifi } from '../wifi.ts';
import type { ContentCache, FileKind, ImageCache, OpaqueFile, Transfers } from '../files.ts';
import type { OpenAppletPage } from './applet-page.ts';
import { createBrowserHost } from './browser/index.ts';

/** The phone shell, the desktop shell, the packaged browser app and a plain browser page. */
export type Wrapper = 'capacitor' | 'electron' | 'chrome' | 'browser';

/**
 * Everything that each shell does in its own way. Only `PlatformService` calls these operations.
 * The plain browser (`browser/`) implements all of them; the other shells start from that and replace some.
 */
export interface Host {
  wrapper: Wrapper;
  /** False when a developer started the application from its sources. */
  packaged: boolean;
  /** Empty outside the desktop shell. */
  computer: { architecture: string; environment: Record<string, string | undefined> };
  /** Called once, while `PlatformService` is created. Fills its state and begins to listen for the shell's events. */
  start: () => void;
  window: WindowOperations;
  files: FileOperations;
  pictures: PictureOperations;
  system: SystemOperations;
  /** Null where the system draws the buttons of the window. */
  windowControls: WindowControls | null;
  /** Null where the page itself shows alerts. */
  alertWindow: AlertWindow | null;
  /** Null outside the desktop shell. */
  programs: Programs | null;
  films: Films;
  /** Null where a page can't reach every port. */
  ports: DesktopApi['ports'] | null;
  /** Null where the browser asks what to share. */
  capture: Capture | null;
  /** Passes a live announcement on to the boxes. Null outside the desktop shell. */
  mediaServer: MediaServer | null;
  /** Null outside the desktop shell. */
  displays: Displays | null;
  /** Null outside the desktop shell. */
  modules: NativeModules | null;
  /** Null where the system doesn't send its screen to receivers by itself. */
  receivers: Receivers | null;
  /** Null outside the desktop shell. */
  logs: LogFolder | null;
  /** Null outside the desktop shell. */
  tray: TrayIcon | null;
  /** Null outside the desktop shell. */
  extensionServer: ExtensionServer | null;
  /** Null outside the desktop shell. */
  usb: UsbPipe | null;
  /** Null where the system doesn't keep them from the application. */
  rights: Rights | null;
  /** Null where the client can't choose the network. */
  wifi: Wifi | null;
  /** Null where the client can't set up new boxes. */
  newBoxes: NewBoxes | null;
  /** Null where the client hears no beacons. */
  beacons: BeaconScanner | null;
  /** This device's address in its network. Null where only a box can tell it. */
  getLocalAddress: (() => Promise<string | null>) | null;
  /** What shares the screen of a phone. Null in shells whose pages can do it. */
  screenPlugins: Pick<Plugins, 'screenshare' | 'screensharewebrtc'> | null;
  /** Gives what these plugins have logged in this folder since the last time. Null in the same shells. */
  takePhoneLogs: PhoneApi['plugins']['takeLogs'] | null;
}

export type DisplayChange = 'added' | 'removed' | 'changed';

/** The screens of this computer. */
export interface Displays {
  list: () => Promise<Display[]>;
  /** Returns what ends the listening. */
  follow: (handle: (change: DisplayChange) => void) => () => void;
}

/** Makes a box appear among the receivers that the system offers in its own menu. */
export interface Receivers {
  /** Resolves with what ends it. */
  announce: (box: SpoofedRoom, port: number) => Promise<() => void>;
}

/** The icon in the system's tray, with its menu. */
export interface TrayIcon {
  set: (tray: Tray) => void;
  /** Some desktops show none. */
  isShown: () => Promise<boolean>;
  /** The user has chosen the leading item. */
  onChosen: (handle: () => void) => void;
}

/** What the user grants to the application in the system's settings. */
export interface Rights {
  /** "authorized", or another text, by the right. */
  read: () => Promise<Partial<Record<Right | 'bluetooth', string>>>;
  /** Asks the user, or opens the settings. */
  ask: (right: Right) => Promise<void>;
}

export type Right = 'accessibility' | 'camera' | 'microphone' | 'screen';

/** Where the browser's extension reaches the client. */
export type ExtensionServer = DesktopApi['extension'] & {
  /** Returns what ends the listening. */
  listen: (handle: (event: ExtensionEvent) => void) => () => void;
};

/** The way to the program that brings a room's USB devices to this computer. */
export type UsbPipe = DesktopApi['usb'] & { listen: (handle: (event: UsbEvent) => void) => () => void };

/** The way to the box whose set-up network this device has joined. */
export interface NewBoxes {
  ask: DesktopApi['newBoxes']['ask'];
  /** The names of this computer's network adapters. Phones have no choice. */
  adapters?: () => Promise<string[]>;
}

/** Lets a box fetch a film of this computer, as long as it wants. */
export interface Films {
  /** Resolves when the box is reached; `ended` is called when it has closed the connection. */
  serve: (
    file: OpaqueFile,
    box: { host: string; port: number },
    ended: () => void,
    /** For the single requests. The desktop application writes them into a log of its own. */
    logger: Pick<Logger, 'info' | 'warn'>,
  ) => Promise<void>;
}

/** Runs on this computer, on a port of its own. */
export interface MediaServer {
  start: () => Promise<void>;
  stop: () => Promise<void>;
}

/** Programs beside the client: encoders, tools, commands of the system. The host knows their names. */
export interface Programs {
  start: (name: string, args: string[], handlers: ProgramHandlers) => Promise<RunningProgram>;
  /** Resolves with the output. Rejects when the program can't start or ends with a failure. */
  run: (name: string, args: string[]) => Promise<string>;
}

export interface ProgramHandlers {
  /** A line of the output. */
  line?: (line: string) => void;
  /** A line of the error output. */
  error?: (line: string) => void;
  /** Called once, also when the program could not start: then with `error`. */
  ended?: (end: { code: number | null; signal: string | null; error?: string }) => void;
}

export interface RunningProgram {
  /** Sends a line to the program. */
  write: (line: string) => Promise<void>;
  stop: () => Promise<void>;
}

/** Shows an emergency above everything else on the computer, until its user acknowledges it. */
export interface AlertWindow {
  /** Opens it, or shows this alert in the open one. */
  show: (alert: EmergencySyncPayload) => void;
  hide: () => void;
  onAcknowledged: (handle: () => void) => void;
}

/** The application's window. Operations that a shell doesn't have do nothing there. */
export interface WindowOperations {
  /** Shows the window and brings it to the front. */
  show: () => void;
  hide: () => void;
  minimize: () => void;
  unminimize: () => void;
  maximize: () => void;
  unmaximize: () => void;
  setAlwaysOnTop: (on: boolean) => void;
  /** Moves the window with the pointer until the mouse button is released. */
  drag: () => void;
  /** While on, a small window stays at the edge of the display. */
  snap: (on: boolean) => void;
  /** Turns the window into a small view in the corner, and back. */
  shrink: () => void;
  unshrink: () => void;
  resizeToolbar: (toolbar: ToolbarShape) => void;
  unToolbar: () => void;
  isFullscreen: () => boolean;
  /** Resolves when the request was made. Call `fullscreenChanged` of `PlatformService` when the window has changed. */
  setFullscreen: (on: boolean) => Promise<void>;
  lockOrientation: (orientation: string) => void;
  unlockOrientation: () => void;
  /** The system's own number for the window. Null if unknown. */
  getHandle: () => Promise<number | null>;
  /** The display that shows the window's top left corner. Null if unknown. */
  getDisplayId: () => Promise<number | null>;
  /** Moves the window away from the shared display. Returns false when it wasn't on it. */
  leaveSharedDisplay: () => Promise<boolean>;
}

/** What the client needs to draw the buttons of its own window. */
export interface WindowControls {
  isMaximised: () => boolean;
  /** Returns what ends the listening. */
  onChanged: (handle: () => void) => () => void;
  /** Ends the application. */
  close: () => void;
}

export interface ToolbarShape {
  width: number;
  height: number;
  /** The window already is a toolbar: change its size, not its place. */
  resizeOnly: boolean;
  position?: ToolbarPosition;
}

export interface FileOperations {
  /** Null when the user cancels. */
  pick: (kind: FileKind, multiple: boolean) => Promise<OpaqueFile[] | null>;
  /** An address for the `src` of an element. */
  getSrc: (file: OpaqueFile) => Promise<string>;
  getName: (file: OpaqueFile) => Promise<string>;
  /** MD5, in hexadecimal digits. */
  getHash: (file: OpaqueFile) => Promise<string>;
  /** Without `byteCount`, the whole file. */
  read: (file: OpaqueFile, byteCount?: number) => Promise<Blob>;
  getSize: (file: OpaqueFile) => Promise<number>;
  /** In milliseconds since 1970. */
  getModifiedAt: (file: OpaqueFile) => Promise<number>;
  /** A text by which `deserialize` finds the file after a restart. Null where that is impossible. */
  serialize: (file: OpaqueFile) => string | null;
  deserialize: (text: string) => Promise<OpaqueFile | null>;
  /** How paths look on this computer. Null where the client can't open a file by its path. */
  paths: PathFacility | null;
  /** The path of a file that the user dropped on the window. */
  getPath: (file: File) => Promise<string>;
  /** Some phones must copy a video before it can be played. This deletes the copies. */
  cleanLocalVideos: () => Promise<void>;
  /** Null in shells that can't write files. */
  transfers: Transfers | null;
  imageCache: ImageCache | null;
  /** The folder `PlayContentCache` of the desktop shell's data. Null elsewhere. */
  contentCache: ContentCache | null;
}

export interface PictureOperations {
  /** After the delay (in ms), captures the display that is being shared. Null in shells that can't. */
  captureSharedDisplay: (delay: number) => Promise<Blob | null>;
  /** Returns false when the user cancels. */
  saveScreenshot: (fileName: string, url: string) => Promise<boolean>;
  /** Returns false when the user cancels. Null in shells that save images exactly like screenshots. */
  saveImage: ((fileName: string, dataUrl: string) => Promise<boolean>) | null;
  copy: (dataUrl: string) => Promise<void>;
}

export interface SystemOperations {
  /** Opens an address outside the client. The caller has checked it. */
  open: (address: string) => void;
  openAuthPage: OpenAuthPage;
  openAppletPage: OpenAppletPage;
  /** Null where a page of others can be read inside the client's. */
  openReadingPage: OpenReadingPage | null;
  copyText: (text: string) => Promise<void>;
  /** Opens the share sheet of a phone with this file, given by its path or data URL. */
  share: (file: string) => Promise<void>;
  hideSplash: () => void;
  setOpenAtLogin: (on: boolean) => void;
  openDevTools: () => void;
  crash: () => void;
  /** Ends the application. Null where its user does that in another way. */
  quit: (() => void) | null;
  /** Ends the application and starts it again. Rejects when a phone refuses. */
  restart: () => void | Promise<void>;
  /** Keeps the computer from going to sleep. Null where the shell can't. */
  insomnia: { start: () => void; stop: () => void } | null;
  /** Tells other programs of the computer that a room is in use. */
  markActive: (active: boolean) => void;
  /** The menu of the application's icon on phones. */
  setRoomShortcuts: (rooms: { short: string | null; name: string }[]) => void;
  /** `areListed`: the browser lists cameras. On some systems nothing else shows that they may be used. */
  mayUseCameras: (areListed: boolean) => Promise<boolean>;
}

/** A page of the backend on which the user signs in to another service. */
export interface AuthPageRequest {
  address: string;
  /** A shell may show the page in here. */
  area: HTMLElement;
  hidden: boolean;
  /** The page has answered. Hand on the answer as it came, and the origin of the page that sent it. */
  onMessage: (message: unknown, origin: string) => void;
  /** The page leads to another one. Returns false when the school forbids that one: close the page. */
  onNavigate: (address: string) => boolean;
  /** The user has closed the page. */
  onClosed: () => void;
}

export interface AuthPage {
  /** It fills the area that it was given. */
  isEmbedded?: true;
  /** Forgets who has signed in on the page. */
  clear: () => Promise<unknown>;
  close: () => void;
}

/** Returns null when the browser blocks the page. */
export type OpenAuthPage = (request: AuthPageRequest) => AuthPage | null;

/** Shows a page of others over the client's. Returns what closes it; `closed` tells that its user has done so. */
export type OpenReadingPage = (address: string, closed: () => void) => () => void;

export type CreateHost = (platform: PlatformService) => Host;

declare global {
  /** The shell puts this into the page before the client starts. Undefined in a plain browser. */
  var duruHost: DesktopApi | PhoneApi | PackagedAppApi | undefined;
}

interface Shell {
  createHost: CreateHost;
  createSecretStore?: () => SecretStore;
  createTextStore?: () => KeyValueStore;
}

/** By the shell's name. A plain browser loads none of these files. */
const SHELLS: Record<Exclude<Wrapper, 'browser'>, () => Promise<Shell>> = {
  capacitor: () => import('./shells/phone.ts'),
  chrome: () => import('./shells/packaged.ts'),
  electron: () => import('./shells/desktop.ts'),
};

export let createHost: CreateHost = createBrowserHost;

/** Must have ended before `PlatformService` is created. */
export async function loadShell() {
  const shell = globalThis.duruHost && (await SHELLS[globalThis.duruHost.shell]());
  createHost = shell?.createHost ?? createBrowserHost;
  replaceSecretStore(shell?.createSecretStore?.());
  replaceTextStore(shell?.createTextStore?.());
}

/** Only a plain browser can show the client in two tabs at once. */
export const runsInTab = () => globalThis.duruHost === undefined;
