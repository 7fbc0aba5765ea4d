import type {
  DesktopApi,
  Display,
  ExtensionEvent,
  Tray,
  UsbEvent,
  WindowRole,
} from '../../../../shells/desktop/api.ts';
import type { PackagedAppApi } from '../../../../shells/packaged/api.ts';
import type { PhoneApi } from '../../../../shells/phone/api.ts';
import type { Plugins } from '../../../../shells/phone/plugins.ts';
import { replaceTextStore, type KeyValueStore } from '../../../lib/device-storage/key-value-store.ts';
import { replaceSecretStore, type SecretStore } from '../../../lib/device-storage/secret-store.ts';
import type Logger from '../../../lib/logger/index.ts';
import { atMost } from '../../../lib/util/inTime.ts';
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

/**
 * The shells, which are the programs around the client's page: the application for phones, the desktop application, the
 * application for Chromebooks, and a plain browser.
 */
export type Wrapper = 'capacitor' | 'electron' | 'chrome' | 'browser';

/**
 * All operations that each shell does in its own way. The rest of the client reaches them through `platform.host`. Some
 * are also members of `PlatformService`, under the same names. The folder `browser/` has all of them for plain browsers.
 * The other shells take these and replace some. Members that a shell lacks are null there, or do nothing.
 */
export interface Host {
  wrapper: Wrapper;
  /**
   * Whether the client is installed as an application. Is false in plain browsers, and when a developer has started the
   * desktop application from its sources.
   */
  packaged: boolean;
  /** The processor's architecture and the environment variables. */
  computer: { architecture: string; environment: Record<string, string | undefined> };
  /** Called once, while `PlatformService` is created. Fills its state and begins to listen for the shell's events. */
  start: () => void;
  window: WindowOperations;
  files: FileOperations;
  pictures: PictureOperations;
  system: SystemOperations;
  /** Is null outside the application for Chromebooks. Only there, the client draws the buttons of its window. */
  windowControls: WindowControls | null;
  /** Shows emergencies in a window of their own. */
  alertWindow: AlertWindow | null;
  /** Runs other programs. */
  programs: Programs | null;
  films: Films;
  /** Tries to reach a port of a box, as a test of the network. */
  ports: DesktopApi['ports'] | null;
  /** Prepares a capture of the screen, for example by choosing the window to capture. */
  capture: Capture | null;
  /** Starts and stops the server that sends a live announcement to the boxes. */
  mediaServer: MediaServer | null;
  /** Lists the computer's own screens. */
  displays: Displays | null;
  /** Starts the native modules, which are helper programs of the desktop application. */
  modules: NativeModules | null;
  /** Adds boxes to the system's own menu for screen mirroring. */
  receivers: Receivers | null;
  /** The folder with the client's logs. */
  logs: LogFolder | null;
  /** The application's icon in the system's tray. */
  tray: TrayIcon | null;
  /** Lets the browser extension control the client. */
  extensionServer: ExtensionServer | null;
  /** Connects a room's USB devices to this computer. */
  usb: UsbPipe | null;
  /** The rights from the system's settings, such as the camera. */
  rights: Rights | null;
  /** Joins and leaves Wi-Fi networks. */
  wifi: Wifi | null;
  /** Sends requests to new boxes. */
  newBoxes: NewBoxes | null;
  /** Receives the Bluetooth signals by which boxes tell devices nearby about their rooms. */
  beacons: BeaconScanner | null;
  /** Returns this device's address in its network. Is null where only a box can tell the address. */
  getLocalAddress: (() => Promise<string | null>) | null;
  /** The plugins that share the screen of a phone. */
  screenPlugins: Pick<Plugins, 'screenshare' | 'screensharewebrtc'> | null;
  /** Returns what the phone's plugins for screen sharing have logged in a folder since the last call. */
  takePhoneLogs: PhoneApi['plugins']['takeLogs'] | null;
}

export type DisplayChange = 'added' | 'removed' | 'changed';

/** The screens of this computer. */
export interface Displays {
  list: () => Promise<Display[]>;
  /** Calls the handler when a screen was added, removed or changed. Returns a function that ends this. */
  follow: (handle: (change: DisplayChange) => void) => () => void;
}

/** Makes a box appear among the receivers that the system offers in its own menu. */
export interface Receivers {
  /** Adds the box to the system's menu for screen mirroring. Resolves with a function that removes it again. */
  announce: (box: SpoofedRoom, port: number) => Promise<() => void>;
}

/** The icon in the system's tray, with its menu. */
interface TrayIcon {
  set: (tray: Tray) => void;
  /** Tells whether the icon is visible now. */
  isShown: () => Promise<boolean>;
  /** Calls the handler when the user has chosen the additional menu item, whose label is `leading` in `Tray`. */
  onChosen: (handle: () => void) => void;
}

/** The rights that the user grants to the application in the system's settings. */
export interface Rights {
  /** Returns the state of each right, such as "authorized". */
  read: () => Promise<Partial<Record<Right | 'bluetooth', string>>>;
  /** Asks the user for a right. The system may open its settings for this. */
  ask: (right: Right) => Promise<void>;
}

export type Right = 'accessibility' | 'camera' | 'microphone' | 'screen';

/** The server through which the browser extension controls the client. */
export type ExtensionServer = DesktopApi['extension'] & {
  /** Calls the handler at each event, such as a message of the extension. Returns a function that ends this. */
  listen: (handle: (event: ExtensionEvent) => void) => () => void;
};

/** The connection to the program that brings a room's USB devices to this computer. */
export type UsbPipe = DesktopApi['usb'] & { listen: (handle: (event: UsbEvent) => void) => () => void };

/** Sends requests to a new box. This device must have joined the set-up network of that box. */
export interface NewBoxes {
  ask: DesktopApi['newBoxes']['ask'];
  /** Returns the names of the network adapters that this computer uses. */
  adapters?: () => Promise<string[]>;
}

/** Lets a box fetch a film from this device. */
export interface Films {
  /**
   * Resolves when the box that plays the film is reached, and otherwise rejects. `ended` is called when the connection
   * to this box has closed, or could not be opened.
   */
  serve: (
    file: OpaqueFile,
    box: { host: string; port: number },
    ended: () => void,
    /** Logs the connections through which the box fetches the film. Only the code for plain browsers does this. */
    logger: Pick<Logger, 'info' | 'warn'>,
  ) => Promise<void>;
}

/** The server that sends live announcements to the boxes. It runs on this computer. */
interface MediaServer {
  start: () => Promise<void>;
  stop: () => Promise<void>;
}

/**
 * Runs other programs, such as encoders and commands of the system. The desktop shell starts only programs whose names
 * it knows.
 */
export interface Programs {
  start: (name: string, args: string[], handlers: ProgramHandlers) => Promise<RunningProgram>;
  /** Resolves with the program's output. Rejects when the program can't start or ends with a failure. */
  run: (name: string, args: string[]) => Promise<string>;
}

export interface ProgramHandlers {
  /** Is called with each line that the started program writes to its output. */
  line?: (line: string) => void;
  /** Is called with each line that the started program writes to its error output. */
  error?: (line: string) => void;
  /** Is called once, when the program has ended or could not start. If it could not start, `error` is set. */
  ended?: (end: { code: number | null; signal: string | null; error?: string }) => void;
}

interface RunningProgram {
  /** Writes a line to the input of a program that the client has started. */
  write: (line: string) => Promise<void>;
  stop: () => Promise<void>;
}

/** A window that shows an emergency above all other windows of the computer. */
export interface AlertWindow {
  /**
   * Shows an emergency in a window above all other windows. If this window is already open, it changes to the new
   * emergency.
   */
  show: (alert: EmergencySyncPayload) => void;
  hide: () => void;
  /** Calls the handler with the id of each emergency that the user acknowledges there. */
  onAcknowledged: (handle: (id: string) => void) => void;
}

/** The application's window. Where a shell can't do an operation, the operation does nothing. */
export interface WindowOperations {
  /** Shows the window and brings it to the front. */
  show: () => void;
  hide: () => void;
  minimize: () => void;
  unminimize: () => void;
  maximize: () => void;
  unmaximize: () => void;
  /** Moves the window with the pointer until the mouse button is released. */
  drag: () => void;
  /** `snap` does nothing on any platform. */
  snap: (on: boolean) => void;
  /** Gives the window the size and the place for what the client is from now on. */
  become: (role: WindowRole) => void;
  getIsFullscreen: () => boolean;
  /**
   * Enters or leaves full screen. Resolves when the request was made; the window may change later. When it has changed,
   * the shell must call `fullscreenChanged` of `PlatformService`. Must also take back an earlier request that the window
   * hasn't followed yet.
   */
  setFullscreen: (on: boolean) => Promise<void>;
  lockOrientation: (orientation: string) => void;
  unlockOrientation: () => void;
  /** Returns the system's number for the window, or null if it is unknown. */
  getWindowHandle: () => Promise<number | null>;
  /** Returns the id of the computer's screen that has the window's top left corner, or null if it is unknown. */
  getAppDisplayId: () => Promise<number | null>;
  /**
   * Moves the window to another display if it is on the second display, which only the room sees. Resolves with false
   * if it was not there.
   */
  leaveSharedDisplay: () => Promise<boolean>;
}

/**
 * Functions for the buttons of the client's window, such as the one that closes it. The client draws these buttons
 * itself.
 */
export interface WindowControls {
  isMaximised: () => boolean;
  /** Calls the handler when the state of the window has changed. Returns a function that ends this. */
  onChanged: (handle: () => void) => () => void;
  /** Hides the window, and tells the user if the room still sees a share. */
  hide: () => void;
  /** Ends the application. */
  close: () => void;
}

export interface FileOperations {
  /** Lets the user choose files. Resolves with null when the user cancels. */
  pick: (kind: FileKind, multiple: boolean) => Promise<OpaqueFile[] | null>;
  /** Returns an address at which the page can show or play the file. */
  getFileSrc: (file: OpaqueFile) => Promise<string>;
  getFileName: (file: OpaqueFile) => Promise<string>;
  /** Returns the MD5 digest of the file, in hexadecimal digits. */
  getFileHash: (file: OpaqueFile) => Promise<string>;
  /** Reads the first `byteCount` bytes, or the whole file if `byteCount` is missing. */
  read: (file: OpaqueFile, byteCount?: number) => Promise<Blob>;
  getFileSize: (file: OpaqueFile) => Promise<number>;
  /**
   * Returns when the file was created, or in plain browsers, when it was last changed. The time is in milliseconds
   * since 1970.
   */
  getFileModifiedAt: (file: OpaqueFile) => Promise<number>;
  /** Returns a text with which `deserializeFile` finds the file after a restart, or null where that is impossible. */
  serializeFile: (file: OpaqueFile) => string | null;
  deserializeFile: (text: string) => Promise<OpaqueFile | null>;
  /** Knows how paths look on this computer. */
  paths: PathFacility | null;
  /** Returns the path of a file that the user has dropped on the window. */
  getPathFromFileDesktop: (file: File) => Promise<string>;
  /** On iOS, deletes the application's copies of the files that the user has picked. Elsewhere, this does nothing. */
  cleanLocalVideoFiles: () => Promise<void>;
  /** Downloads and uploads files. */
  transfers: Transfers | null;
  imageCache: ImageCache | null;
  /** Keeps the pictures in saved playlists, and the sounds and videos found in PDF files. */
  contentCache: ContentCache | null;
}

export interface PictureOperations {
  /** Takes a picture of this computer's screen after the delay. Resolves with null when that is impossible or fails. */
  captureSharedDisplay: (delayMs: number) => Promise<Blob | null>;
  /** Saves a screenshot. On Chromebooks, the user chooses where. Resolves with false when the user cancels. */
  saveScreenshot: (fileName: string, url: string) => Promise<boolean>;
  /**
   * Saves a picture from the whiteboard or from an applet. Resolves with false when the user cancels. Where this is
   * null, use `saveScreenshot` instead.
   */
  saveImage: ((fileName: string, dataUrl: string) => Promise<boolean>) | null;
  copyImageToClipboard: (dataUrl: string) => Promise<void>;
}

export interface SystemOperations {
  /** Opens an address outside the client. The caller must have checked the address. */
  open: (address: string) => void;
  openAuthPage: OpenAuthPage;
  openAppletPage: OpenAppletPage;
  /** On phones, shows a website over the client. Is null in other shells, which show the website in a frame. */
  openReadingPage: OpenReadingPage | null;
  copyTextToClipboard: (text: string) => Promise<void>;
  /** Opens the share sheet of a phone for this file, which is given as a data URL. */
  saveToShareSheet: (file: string) => Promise<void>;
  hidePhoneSplash: () => void;
  setOpenAtLogin: (on: boolean) => void;
  openDevTools: () => void;
  crashApp: () => void;
  /** Ends the application. */
  quitApp: (() => void) | null;
  /** Ends the application and starts it again. */
  restartApp: () => void | Promise<void>;
  /** Keeps the device awake between `start` and `stop`. */
  insomnia: { start: () => void; stop: () => void } | null;
  /** In the desktop application for Windows, tells other programs whether the client uses a room. */
  markActiveOnDisk: (active: boolean) => void;
  /** On phones, puts the first few of these rooms into the menu of the application's icon. */
  setRoomShortcuts: (rooms: { short: string | null; name: string }[]) => void;
  /**
   * Tells whether the client may use cameras. `areListed` says whether the client has found any: on some systems,
   * nothing else shows the permission.
   */
  mayUseCameras: (areListed: boolean) => Promise<boolean>;
}

/** A page of the backend on which the user signs in or out at an identity provider, or links a cloud account. */
export interface AuthPageRequest {
  address: string;
  /**
   * The application for Chromebooks shows the sign-in page in this element. Elsewhere, the sign-in page has a window of
   * its own.
   */
  area: HTMLElement;
  hidden: boolean;
  /**
   * Call this with each message that the sign-in page sends, unchanged, and with the page's origin. `AuthFrame` looks
   * for the result of the sign-in among these messages.
   */
  onMessage: (message: unknown, origin: string) => void;
  /**
   * Call this when the page for the sign-in, the sign-out or a cloud account leads to another address. If it returns
   * false, close that page, because the user must not open the address.
   */
  onNavigate: (address: string) => boolean;
  /** Call this when the page at `address` has closed, so that the client no longer waits for its answer. */
  onClosed: () => void;
}

export interface AuthPage {
  /** The page is shown inside the element `area` of the request, not in a window of its own. */
  isEmbedded?: true;
  /** Makes the visited sites forget the user. */
  clear: () => Promise<unknown>;
  close: () => void;
}

/**
 * Opens a page of the backend, such as the one for signing in. Returns null when the browser has blocked its window.
 */
export type OpenAuthPage = (request: AuthPageRequest) => AuthPage | null;

/**
 * Shows a website over the client. Returns a function that closes it. `closed` is called when the user has closed it,
 * or when it could not open.
 */
export type OpenReadingPage = (address: string, closed: () => void) => () => void;

export type CreateHost = (platform: PlatformService) => Host;

declare global {
  /** The interface of the shell. The shell sets it before the client starts. Is undefined in a plain browser. */
  var duruHost: DesktopApi | PhoneApi | PackagedAppApi | undefined;
}

interface Shell {
  createHost: CreateHost;
  /** Resolves when the window is ready for the client to start. */
  prepare?: () => Promise<void>;
  createSecretStore?: () => SecretStore;
  createTextStore?: () => KeyValueStore;
}

/** The code for each shell. It is loaded only in that shell; a plain browser loads none of it. */
const SHELLS: Record<Exclude<Wrapper, 'browser'>, () => Promise<Shell>> = {
  capacitor: () => import('./shells/phone.ts'),
  chrome: () => import('./shells/packaged.ts'),
  electron: () => import('./shells/desktop.ts'),
};

/** A window that doesn't answer must not keep the client from starting. */
const WINDOW_TIMEOUT_MS = 3000;

export let createHost: CreateHost = createBrowserHost;

/**
 * Finds out which shell the client runs in, and loads the code for it. Wait for this function before you create
 * `PlatformService`.
 */
export async function loadShell() {
  const shell = globalThis.duruHost && (await SHELLS[globalThis.duruHost.shell]());
  if (shell?.prepare) await atMost(shell.prepare(), WINDOW_TIMEOUT_MS).catch(() => {});
  createHost = shell?.createHost ?? createBrowserHost;
  replaceSecretStore(shell?.createSecretStore?.());
  replaceTextStore(shell?.createTextStore?.());
}

/** Tells whether the client runs in a plain browser. Only there, the client can be open twice at once. */
export const runsInTab = () => globalThis.duruHost === undefined;
