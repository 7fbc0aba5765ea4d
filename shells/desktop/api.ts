import type { ToolbarPosition } from '../../app/lib/enums/index.ts';

/**
 * The object `duruHost` in the client's page, in the desktop application. With it, the page calls the host: the program
 * that has started the browser and controls it.
 */
export interface DesktopApi extends HostApi {
  shell: 'electron';
  info: HostInfo;
  /**
   * Returns the path of a file that the user has chosen or dropped. With it, the client can open the file again after a
   * restart, if it has called `files.keep`.
   */
  pathOf(file: File): Promise<string>;
  /** Calls the handler at each event with this name. Returns a function that removes the handler. */
  on<Name extends keyof HostEvents>(name: Name, handler: (data: HostEvents[Name]) => void): () => void;
}

export interface HostInfo {
  system: 'windows' | 'mac' | 'linux';
  /** The version of the system's kernel, such as "6.1.0" or "10.0.22631". */
  release: string;
  architecture: string;
  /** The id that Linux gives to this computer. Is undefined on Windows and macOS. */
  machineId?: string;
  /** The Linux distribution and its release. */
  distribution?: string;
  environment: Record<string, string | undefined>;
  /** The application runs without being installed, for example from a USB stick. */
  portable: boolean;
  /** False when a developer started the application from its sources. */
  packaged: boolean;
  /** Why the application was started: by the user, at a login to the computer, for a restart, or after a crash. */
  startReason: 'user' | 'login' | 'restart' | 'crash';
  /**
   * The native modules that are installed. These are programs for what a web page can't do, such as `bluetooth` or
   * `wifi`.
   */
  modules: string[];
}

/** The calls that the page can send to the host, in groups. */
export interface HostApi {
  /** Stores the client's data on the computer, as texts. */
  texts: {
    read(key: string): Promise<string | null>;
    write(key: string, text: string): Promise<void>;
    remove(key: string): Promise<void>;
  };
  /** The page tells what it is. The host decides about the window's place, its border and all the rest. */
  window: {
    show(): Promise<void>;
    hide(): Promise<void>;
    /**
     * Whether the window is hidden, because the user has closed it or because the application was opened at login. The
     * events `window.closed` and `window.shown` tell of later changes.
     */
    isClosed(): Promise<boolean>;
    minimise(): Promise<void>;
    state(): Promise<WindowState>;
    /** Resolves when the window is no longer what the page before this one has made of it. */
    ready(): Promise<void>;
    /** Gives the window the place, the size and the border for what the client is from now on. */
    become(role: WindowRole): Promise<void>;
    /** Lets the client fill the screen, or no longer. A toolbar never fills it, but the client after it does. */
    fullscreen(on: boolean): Promise<void>;
    /** Moves the window's top left corner to this place, while the user drags the window. */
    move(place: Place): Promise<void>;
    /** Moves the window to another display. */
    leaveDisplay(): Promise<void>;
    /** The id of the display that is nearest to the window's top left corner. Is null if it is unknown. */
    display(): Promise<string | null>;
    /** The system's own number for the window, which native modules need. Is null if it is unknown. */
    handle(): Promise<number | null>;
  };
  displays: { list(): Promise<Display[]> };
  alert: {
    /** Covers the screen with this alert. The event `acknowledged` follows when the user has acknowledged it. */
    show(alert: Alert): Promise<void>;
    hide(): Promise<void>;
  };
  capture: {
    /** The windows that the client can offer for a share. Is empty where only the browser's dialog can list them. */
    windows(): Promise<CaptureWindow[]>;
    /** The id of the client's own window. Is null where the system doesn't tell it. */
    own(): Promise<string | null>;
    /**
     * Lets the page call `getDisplayMedia`, or open another dialog of the browser, without a click of the user. If `id`
     * names a window, the next call of `getDisplayMedia` shares that window. The page must exclude whole screens from
     * this call (`monitorTypeSurfaces: 'exclude'`). Rejects if the window has been closed.
     */
    choose(id: string | null): Promise<void>;
    /** Must be called with the chosen window's id when its capture has begun or failed. */
    captured(id: string): Promise<void>;
  };
  /**
   * The page can use only the client's own files, files that the user has chosen or the client has downloaded in this
   * run, and files that were kept by `keep`. The content of files is never part of a call: the page reads and writes it
   * at an address that the host returns.
   */
  files: {
    /** Lets the client open this file after a restart, too. */
    keep(path: string): Promise<void>;
    /** Returns an address at which the page can play or show the file, or fetch parts of it. */
    address(path: string): Promise<string>;
    /**
     * Resolves with the file's size and time of creation, or with null if the file is gone or the page may not use it.
     */
    stat(path: string): Promise<{ size: number; createdAt: number } | null>;
    /** The MD5 hash of the file, in hexadecimal digits. */
    hash(path: string): Promise<string>;
    /** The paths of the files in one of the client's own folders. */
    list(folder: string): Promise<string[]>;
    /**
     * Chooses the path of a new file in one of the client's own folders. The page then sends the file's content to
     * `address`, by PUT.
     */
    create(folder: string): Promise<{ path: string; address: string }>;
    copy(path: string, folder: string): Promise<string>;
    remove(path: string): Promise<void>;
    /**
     * Returns an address for a new picture in the folder `Duru` of the user's pictures. The page then sends the picture
     * to this address, by PUT.
     */
    savePicture(name: string): Promise<string>;
    /** Downloads a file. Resolves with the path of the temporary file in which it lies. */
    download(url: string): Promise<string>;
    /** Sends a file to a server. Resolves with the HTTP status of the answer. */
    upload(request: Upload): Promise<number>;
  };
  /** The files in the folder of the logs. The page knows them by their names, which never lead out of the folder. */
  logs: {
    /** The text with which the names of all log files of this run begin. */
    run(): Promise<string>;
    list(): Promise<{ name: string; size: number }[]>;
    /** Returns the address at which the page can read this log file. */
    address(name: string): Promise<string>;
    /**
     * Returns an address to which the page can send a text once, by PUT. The host adds the text to the end of the file,
     * or creates the file.
     */
    appending(name: string): Promise<string>;
    /**
     * Packs these log files into an archive. Resolves when the whole archive is on the disk. If packing fails, no
     * archive is left behind.
     */
    pack(archive: string, names: string[]): Promise<void>;
    remove(name: string): Promise<void>;
  };
  /** The browser extension controls the client through a port that only programs on this computer can reach. */
  extension: {
    /**
     * Opens the port for the browser extension, and ends the extension's earlier connections. Resolves with false if
     * another program uses the port.
     */
    open(origins: ExtensionOrigins): Promise<boolean>;
    /**
     * Changes which browser extensions may connect to the client from now on. Connections that are already open stay
     * open.
     */
    allow(origins: ExtensionOrigins): Promise<void>;
    send(text: string, id: string): Promise<void>;
  };
  /** The program that connects a room's USB devices to this computer. Its replies arrive as the event `usb`. */
  usb: {
    /**
     * Connects to the program for USB devices, and ends an earlier connection first. Resolves with false if the program
     * doesn't run.
     */
    open(): Promise<boolean>;
    /** Sends one line to the program. */
    send(request: string): Promise<void>;
  };
  ports: {
    /**
     * Tries to reach a port of a box, and rejects when that fails. Over UDP, it resolves as soon as a few bytes are
     * sent, even if they never arrive.
     */
    reach(host: string, port: number, way: 'tcp' | 'udp'): Promise<void>;
  };
  films: {
    /**
     * Lets a box play a file of this computer. Resolves when the box is reached. The event `film.ended` follows when
     * the connection to the box is closed.
     */
    serve(film: { host: string; port: number; path: string }): Promise<void>;
  };
  /** The server on this computer that passes the user's live announcement on to many boxes. */
  mediaServer: {
    /** Resolves when the media server runs. */
    start(): Promise<void>;
    stop(): Promise<void>;
  };
  /** The system's own store of passwords. */
  secrets: {
    /** Resolves with null if the store has no secret of this name, or if the store is missing or locked. */
    get(name: string): Promise<string | null>;
    /** Stores a short text, such as a key: some stores cut long ones. Resolves with false if there is no open store. */
    set(name: string, text: string): Promise<boolean>;
  };
  /** The proxy of the network. It may ask for a login before the client reaches its backend. */
  proxy: {
    /** Tells the host which login for the proxy the page has stored at an earlier start, or null if there is none. */
    remember(login: KeptProxyLogin | null): Promise<void>;
  };
  tray: {
    /** Sets the tray icon and its menu. The icon appears only on Linux, as soon as a panel shows such icons. */
    set(tray: Tray): Promise<void>;
    isShown(): Promise<boolean>;
  };
  newBoxes: {
    /** Sends a request to a box that is still being set up. This computer must have joined the box's own network. */
    ask(request: BoxRequest): Promise<{ status: number; text: string }>;
    /** The names of the network adapters that have an IPv4 address. */
    adapters(): Promise<string[]>;
  };
  programs: {
    /**
     * Starts one of the programs that the host allows, and resolves with an id for it. Its output and its end arrive as
     * the event `program`.
     */
    start(name: string, args: string[]): Promise<number>;
    /** Writes a line to the program. */
    write(id: number, line: string): Promise<void>;
    stop(id: number): Promise<void>;
  };
  system: {
    /**
     * Returns the command-line arguments, such as a link, that the page hasn't read yet. Options that begin with
     * `--duru-` are returned by each call. The event `launched` tells that the user has started the application again,
     * maybe with new arguments.
     */
    launch(): Promise<string[]>;
    openOutside(address: string): Promise<void>;
    /**
     * Allows the next window that the page opens to visit other sites, so that the user can sign in there. The window
     * gets no host object. `hidden` keeps it out of sight, for a sign-out that needs nothing from the user.
     */
    expectSignIn(hidden: boolean): Promise<void>;
    /** Signs the user out of the sites that sign-in windows have visited, by deleting their cookies and stored data. */
    forgetSignIns(): Promise<void>;
    /** Closes the sign-in windows, even while they load another page. */
    closeSignIns(): Promise<void>;
    /** Facts about this computer for the support, such as its processor and its memory. */
    facts(): Promise<Record<string, unknown>>;
    /** The addresses of this computer in its networks. */
    addresses(): Promise<string[]>;
    /** On Windows, creates or deletes a file that tells other programs whether the client uses a room. */
    markActive(on: boolean): Promise<void>;
    /** Sets whether Windows or macOS starts the application when the user signs in to the computer. */
    openAtLogin(on: boolean): Promise<void>;
    openDevTools(): Promise<void>;
    /** Makes the browser crash, to test how the application recovers. */
    crash(): Promise<void>;
    quit(): Promise<void>;
    /** Quits the application and starts it again. */
    restart(): Promise<void>;
    /** Tells the host that the client has finished its work after the event `quitting`. */
    cleanedUp(): Promise<void>;
  };
}

export interface Alert {
  id: string;
}

/** What the page that shows an emergency can ask of the host. */
export interface AlertFace {
  emergency: { current(): Promise<Alert | undefined>; acknowledge(id: string): Promise<void> };
}

export interface HostEvents {
  tray: null;
  /** The connection to a box that played a film is closed. The text is the film's path. */
  'film.ended': string;
  /** The user has acknowledged the alert with this id. */
  acknowledged: string;
  /** Tells the page of an alert to show this alert from now on. */
  emergency: Alert;
  /**
   * Is raised when a sign-in window opens an address of another site. The client closes the window if it forbids the
   * address.
   */
  'signIn.visits': string;
  'window.closed': null;
  'window.shown': null;
  /** The computer has woken from its sleep. */
  woken: null;
  launched: null;
  /** The application quits as soon as the client has called `system.cleanedUp`, or after some seconds. */
  quitting: { shutdown: boolean };
  program: ProgramEvent;
  extension: ExtensionEvent;
  usb: UsbEvent;
  transfer: Transfer;
  /** The proxy has accepted this login. The page keeps it for the next start. */
  'proxy.accepted': KeptProxyLogin;
}

export interface ProxyLogin {
  username: string;
  password: string;
}

export interface KeptProxyLogin extends ProxyLogin {
  /** The address of the proxy. A proxy with another address must not get the login. */
  proxy: string;
}

/** How far a download or upload is, in bytes. */
export interface Transfer {
  loaded: number;
  total?: number;
}

export interface Tray {
  state: 'default' | 'emergency' | 'syncDisconnected';
  /** The label of the item that shows the client's window, in the menu of the tray icon. */
  show: string;
  /** The label of an additional item at the top of the menu. The event `tray` tells that the user has chosen it. */
  leading?: string;
}

interface BoxRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string;
}

export interface Upload {
  filename: string;
  filePath: string;
  headers?: Record<string, string>;
  /** The name of the form's field that holds the file. */
  key: string;
  mimeType: string;
  url: string;
}

export type ProgramEvent =
  | { id: number; line: string; from: 'output' | 'errors' }
  /** `error` tells why a program could not start. */
  | { id: number; ended: { code: number | null; signal: string | null; error?: string } };

export type UsbEvent = { reply: string } | { closed: { hadError: boolean } };

export interface ExtensionOrigins {
  allowed: string[];
  /** If true, every browser extension may connect, even if `allowed` doesn't name it. */
  anyExtension: boolean;
}

export type ExtensionEvent =
  | { id: string; connected: { origin?: string; address?: string; port?: number } }
  | { id: string; text: string }
  | { id: string; closed: { code: number; reason: string } }
  /** The connection to the browser extension has failed with this error. An event with `closed` follows. */
  | { id: string; error: string }
  /** A connection from this origin was refused. The text is empty if the request named no origin. */
  | { refused: string }
  | { failed: string };

export interface Place {
  left: number;
  top: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Bounds extends Place, Size {}

/**
 * What the client is at the moment. The size of a toolbar is that of its page. A toolbar without a position stays where
 * it is.
 */
export type WindowRole =
  { is: 'client' } | { is: 'small view' } | ({ is: 'toolbar'; position?: ToolbarPosition } & Size);

export interface CaptureWindow {
  id: string;
  title: string;
  /** The window's icon, as a data URL. */
  icon: string | null;
}

export interface WindowState extends Bounds {
  state: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

export interface Display extends Bounds {
  id: string;
  primary: boolean;
  scale: number;
}
