/** What the client sees of its host: intents, never Node modules. Each call crosses the bridge as JSON. */
export interface DesktopApi extends HostApi {
  shell: 'electron';
  info: HostInfo;
  /** Where a file lies that the user has chosen or dropped. Its path opens it again after a restart. */
  pathOf(file: File): Promise<string>;
  /** Returns what ends the listening. */
  on<Name extends keyof HostEvents>(name: Name, handler: (data: HostEvents[Name]) => void): () => void;
}

export interface HostInfo {
  system: 'windows' | 'mac' | 'linux';
  /** The version of the system's kernel, such as "6.1.0" or "10.0.22631". */
  release: string;
  architecture: string;
  /** Undefined where the system has none, as on Windows and macOS. */
  machineId?: string;
  /** The Linux distribution and its release. */
  distribution?: string;
  environment: Record<string, string | undefined>;
  /** It runs without being installed. */
  portable: boolean;
  /** False when a developer started the application from its sources. */
  packaged: boolean;
  /** Who has started this run: the user, the system at login, the user's wish to restart, or the end of a crash. */
  startReason: 'user' | 'login' | 'restart' | 'crash';
  /** The native modules that lie beside the application, and `wifi`, which joins networks. */
  modules: string[];
}

/** The wishes that the page can send. The host has a file for each group. */
export interface HostApi {
  window: {
    show(): Promise<void>;
    hide(): Promise<void>;
    minimise(): Promise<void>;
    fullscreen(on: boolean): Promise<void>;
    state(): Promise<WindowState>;
    /** Leaves full screen and the minimised or maximised state. */
    restore(): Promise<void>;
    /** Restores the window first. */
    place(bounds: Partial<Bounds>): Promise<void>;
    /** For many moves in a row, of a window that is in its normal state. */
    move(place: { left: number; top: number }): Promise<void>;
    /** False where this system has no way to do it. */
    keepOnTop(on: boolean): Promise<boolean>;
    /** Without title bar and border. False where this system has no way to do it. */
    frameless(on: boolean): Promise<boolean>;
    /** The system's own number for the window, which native modules need. Null where it is unknown. */
    handle(): Promise<number | null>;
  };
  displays: { list(): Promise<Display[]> };
  alert: {
    /** Covers the screen with this alert. The event `acknowledged` tells of the user's answer. */
    show(alert: object): Promise<void>;
    hide(): Promise<void>;
  };
  capture: {
    /** Empty where the browser has to ask. */
    windows(): Promise<CaptureWindow[]>;
    /** The client's own window. Null where the system doesn't tell. */
    own(): Promise<string | null>;
    /**
     * The next `getDisplayMedia`, or dialog of the browser, needs no click. Without monitors
     * (`monitorTypeSurfaces: 'exclude'`) the capture takes this window, if there is one.
     */
    choose(id: string | null): Promise<void>;
  };
  /** Only for files that the user has chosen in this run or kept, and for the client's own. Bytes never cross the bridge. */
  files: {
    /** Lets the client open this file after a restart, too. */
    keep(path: string): Promise<void>;
    /** An address that the page can play, show or fetch in ranges. */
    address(path: string): Promise<string>;
    /** Null when the file is gone. */
    stat(path: string): Promise<{ size: number; createdAt: number } | null>;
    /** MD5, in hexadecimal digits. */
    hash(path: string): Promise<string>;
    /** The files in one of the client's own folders. */
    list(folder: string): Promise<string[]>;
    /** A new file there. The page puts its bytes to the address. */
    create(folder: string): Promise<{ path: string; address: string }>;
    copy(path: string, folder: string): Promise<string>;
    remove(path: string): Promise<void>;
    /** A new file in the folder `Duru` among the user's pictures. The page puts its bytes to the address. */
    savePicture(name: string): Promise<string>;
    /** Returns the path of a temporary file. */
    download(url: string): Promise<string>;
    /** Returns the status of the answer. */
    upload(request: Upload): Promise<number>;
  };
  /** The folder of the logs. Files are named, and a name never leads out of it. */
  logs: {
    /** Begins the names of all files of this run. */
    run(): Promise<string>;
    list(): Promise<{ name: string; size: number }[]>;
    /** Where the page can read the file. */
    address(name: string): Promise<string>;
    /** The page puts what it adds to the file to this address, once. */
    appending(name: string): Promise<string>;
    /** Resolves when the whole archive is on the disk. After a failure there is none. */
    pack(archive: string, names: string[]): Promise<void>;
    remove(name: string): Promise<void>;
  };
  /** The browser's extension, which steers the client through a port that only programs of this computer reach. */
  extension: {
    /** Begins anew, without earlier connections. False while another program has the port. */
    open(origins: ExtensionOrigins): Promise<boolean>;
    /** Holds for the next connections. */
    allow(origins: ExtensionOrigins): Promise<void>;
    send(text: string, id: string): Promise<void>;
  };
  /** The program that brings a room's USB devices to this computer. What it says arrives as the event `usb`. */
  usb: {
    /** Ends an earlier connection first. False when the program doesn't run. */
    open(): Promise<boolean>;
    /** A line. */
    send(request: string): Promise<void>;
    close(): Promise<void>;
  };
  ports: {
    /** Connects once, or sends a few bytes. Rejects when that fails. */
    reach(host: string, port: number, way: 'tcp' | 'udp'): Promise<void>;
  };
  films: {
    /** Lets a box play a file of this computer. Resolves when the box is reached; the event `film.ended` tells the end. */
    serve(film: { host: string; port: number; path: string }): Promise<void>;
  };
  /** Passes an announcement on to many boxes. Only this computer's client reaches it. */
  mediaServer: {
    /** Resolves when it runs. */
    start(): Promise<void>;
    stop(): Promise<void>;
  };
  /** The system's own store of passwords. */
  secrets: {
    /** Null when there is no such secret, or no store, or a locked one. */
    get(name: string): Promise<string | null>;
    /** For short texts, such as a key: some stores cut long ones. False where there is no store, or a locked one. */
    set(name: string, text: string): Promise<boolean>;
    remove(name: string): Promise<void>;
  };
  /** The network's own proxy, which may want to know who is there before anybody has signed in. */
  proxy: {
    /** What the page has kept of an earlier start. */
    remember(login: KeptProxyLogin | null): Promise<void>;
  };
  tray: {
    /** Shows the icon, or changes it. Does nothing where the panel shows none. */
    set(tray: Tray): Promise<void>;
    isShown(): Promise<boolean>;
  };
  newBoxes: {
    /** Asks the box whose set-up network this computer has joined. */
    ask(request: BoxRequest): Promise<{ status: number; text: string }>;
    /** The names of the network adapters that are in use. */
    adapters(): Promise<string[]>;
  };
  programs: {
    /** Starts a program that the host knows by this name. Its output and its end arrive as the event `program`. */
    start(name: string, args: string[]): Promise<number>;
    /** Writes a line to the program. */
    write(id: number, line: string): Promise<void>;
    stop(id: number): Promise<void>;
  };
  system: {
    /** The arguments that nobody has read yet: those of this start, and after the event `launched` those of later ones. */
    launch(): Promise<string[]>;
    openOutside(address: string): Promise<void>;
    /**
     * The next window that the page opens may visit other sites, to sign in there. It gets no host object. `hidden` keeps
     * it out of sight, because it signs its user out without their help.
     */
    expectSignIn(hidden: boolean): Promise<void>;
    /** The sites of such windows no longer know who has signed in. */
    forgetSignIns(): Promise<void>;
    /** Closes the sign-in windows. The client can't do that itself while they load another page. */
    closeSignIns(): Promise<void>;
    /** What the system tells of this computer, for those who help. */
    facts(): Promise<Record<string, unknown>>;
    /** The addresses of this computer in its networks. */
    addresses(): Promise<string[]>;
    /** Tells other programs that a room is in use. */
    markActive(on: boolean): Promise<void>;
    /** Whether the system starts the application when its user signs in to the computer. */
    openAtLogin(on: boolean): Promise<void>;
    openDevTools(): Promise<void>;
    /** As any other crash: nothing is cleaned up, and the application starts again. */
    crash(): Promise<void>;
    quit(): Promise<void>;
    /** Quits, and starts again as before. */
    restart(): Promise<void>;
    /** The client has done what it had to do after the event `quitting`. */
    cleanedUp(): Promise<void>;
  };
}

/** All that the page of an alert can ask for. */
export interface AlertFace {
  emergency: { current(): Promise<unknown>; acknowledge(): Promise<void> };
}

export interface HostEvents {
  tray: null;
  /** The path of the film. */
  'film.ended': string;
  acknowledged: null;
  /** To the page of an alert: show this one from now on. */
  emergency: object;
  /** A window in which the user signs in goes to this address. */
  'signIn.visits': string;
  'window.closed': null;
  'window.shown': null;
  /** The computer has slept. */
  woken: null;
  launched: null;
  /** The host ends soon, at the latest when its patience does. Answer with `system.cleanedUp`. */
  quitting: { shutdown: boolean };
  program: ProgramEvent;
  extension: ExtensionEvent;
  usb: UsbEvent;
  transfer: Transfer;
  /** The proxy has accepted what the user has typed. Keep it for the next start. */
  'proxy.accepted': KeptProxyLogin;
}

export interface ProxyLogin {
  username: string;
  password: string;
}

export interface KeptProxyLogin extends ProxyLogin {
  /** The address of the proxy. In another network, another one must not get the login. */
  proxy: string;
}

/** How far a download or upload is, in bytes. */
export interface Transfer {
  loaded: number;
  total?: number;
}

export interface Tray {
  state: 'default' | 'emergency' | 'syncDisconnected';
  /** The label of the item that shows the window. */
  show: string;
  /** The label of an item above all others. The event `tray` tells that it was chosen. */
  leading?: string;
}

export interface BoxRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string;
}

export interface Upload {
  filename: string;
  filePath: string;
  headers?: Record<string, string>;
  /** The name of the form's field. */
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
  /** Every extension of a browser may connect, but still no web page. */
  anyExtension: boolean;
}

export type ExtensionEvent =
  | { id: string; connected: { origin?: string; address?: string; port?: number } }
  | { id: string; text: string }
  | { id: string; closed: { code: number; reason: string } }
  /** What went wrong on a connection. It closes next. */
  | { id: string; error: string }
  /** The origin that may not connect, empty for a program that names none. */
  | { refused: string }
  | { failed: string };

export interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface CaptureWindow {
  id: string;
  title: string;
  /** The address of a picture. */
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
