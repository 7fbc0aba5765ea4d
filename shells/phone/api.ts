import type { HostApi, Transfer } from '../desktop/api.ts';

/** What the client sees of the application on phones and tablets. Each call crosses the bridge as JSON. */
export interface PhoneApi extends PhoneWishes {
  shell: 'capacitor';
  info: PhoneInfo;
  /** Returns what ends the listening. */
  on<Name extends keyof PhoneEvents>(name: Name, handler: (data: PhoneEvents[Name]) => void): () => void;
}

export interface PhoneInfo {
  system: 'ios' | 'android';
  /** Such as "iPhone13,2" or "SM-T510". */
  model: string;
  /** Identifies this device. */
  id: string;
  version: string;
}

export interface PhoneFile {
  mime: string;
  name: string;
  path: string;
}

export interface PhoneWishes {
  app: {
    /** The link that this start was given, if any. Later ones arrive as the event `link`. */
    launch(): Promise<string | null>;
    hideSplash(): Promise<void>;
    /** The menu of the application's icon. The event `shortcut` tells which was chosen. */
    setShortcuts(shortcuts: { id: string | null; title: string; description: string }[]): Promise<void>;
    /** Ends the whole application and starts it again. */
    restart(): Promise<void>;
  };
  screen: {
    lock(orientation: string): Promise<void>;
    unlock(): Promise<void>;
    /** For the bar with the time and the battery. */
    darkenStatusBar(): Promise<void>;
    keepAwake(on: boolean): Promise<void>;
  };
  /** Texts that outlive the page. */
  texts: {
    read(key: string): Promise<string | null>;
    write(key: string, text: string): Promise<void>;
    remove(key: string): Promise<void>;
  };
  /** As on the desktop. The event `transfer` tells how far a download or upload is. */
  files: HostApi['files'] & {
    /** Null when the user cancels. */
    pick(kind: string, multiple: boolean): Promise<PhoneFile[] | null>;
  };
  photos: {
    albums(): Promise<{ id: string; name: string }[]>;
    createAlbum(name: string): Promise<void>;
    /** Without an album, among the device's photos. `picture` is a data URL. */
    save(photo: { album?: string; name: string; picture: string }): Promise<void>;
  };
  sharing: {
    copyText(text: string): Promise<void>;
    /** `picture` is a data URL. */
    copyImage(picture: string): Promise<void>;
    /** The system's own sheet, with one file. Ends when it is closed. */
    openSheet(file: string): Promise<void>;
    /** Opens an address outside the application. */
    openOutside(address: string): Promise<void>;
  };
  /** A page of others in a window over the client's. It gets nothing of the host. */
  browser: {
    open(address: string, options: string): Promise<void>;
    /** The value of the last statement of a script that runs in the page. */
    run(script: string): Promise<unknown>;
    close(): Promise<void>;
  };
  newBoxes: Pick<HostApi['newBoxes'], 'ask'>;
  wifi: {
    /** This device's address in the network, if it has one. */
    address(): Promise<string | null>;
    /** Asks the user for a right of the system. False when refused. */
    request(permission: string): Promise<boolean>;
    scan(): Promise<string[]>;
    suggest(network: string, password: string, security: 'WPA'): Promise<void>;
    /** The system asks the user. False when refused. */
    connect(network: string, password: string, security: 'WPA'): Promise<boolean>;
    current(): Promise<string>;
    removeSuggestion(network: string, password: string, security: 'WPA'): Promise<void>;
  };
  beacons: {
    /** Each advertisement arrives as the event `beacon`. */
    start(): Promise<void>;
    stop(): Promise<void>;
  };
  /** Lets the system's own mirroring find a display that is elsewhere. */
  airplay: {
    spoof(name: string, ip: string, mac: string, publicKey: string, boxId: string, port: number): Promise<void>;
    clear(): Promise<void>;
  };
  ports: HostApi['ports'];
  films: {
    /** Lets a box play a file of this device. Resolves when the box is reached; the event `film.ended` tells the end. */
    serve(film: { host: string; port: number; path: string }): Promise<void>;
  };
  plugins: {
    /** Starts an action of a plugin. What it says arrives as events `plugin` with this id. */
    run(id: number, service: string, action: string, args: unknown[]): Promise<void>;
    /** Gives what the plugins have logged in this folder since the last time, and empties their files. */
    takeLogs(folder: string): Promise<{ name: string; text: string }[]>;
  };
}

export interface PhoneEvents {
  link: string;
  pause: null;
  resume: null;
  back: null;
  /** The id of the shortcut. */
  shortcut: string;
  transfer: Transfer;
  beacon: Beacon;
  /** The path of the film. */
  'film.ended': string;
  'browser.begins': string;
  'browser.loaded': string;
  'browser.closed': null;
  /** With `goesOn`, the action will say more. */
  plugin: { id: number; says: unknown; goesOn?: boolean } | { id: number; fails: unknown };
}

/** Bytes are numbers from 0 to 255. */
export interface Beacon {
  id: string;
  name?: string;
  rssi: number;
  /** On Android the advertisement as it was sent, on iOS its parts by name. */
  advertising: number[] | { kCBAdvDataServiceData?: Record<string, number[]> };
}
