import type { HostApi, Transfer } from '../desktop/api.ts';

/**
 * What the client's page can ask of the host, the application around it, on phones and tablets. Each call reaches the
 * host as JSON.
 */
export interface PhoneApi extends PhoneWishes {
  shell: 'capacitor';
  info: PhoneInfo;
  /** Calls the handler at each event with this name. Returns a function that removes the handler. */
  on<Name extends keyof PhoneEvents>(name: Name, handler: (data: PhoneEvents[Name]) => void): () => void;
}

export interface PhoneInfo {
  system: 'ios' | 'android';
  /** The device's model, such as "iPhone13,2" or "SM-T510". */
  model: string;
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
    /**
     * The link that has started the application, if any. Is given once: after a reload of the page, the user must not go
     * there again. Later links arrive as the event `link`.
     */
    launch(): Promise<string | null>;
    hideSplash(): Promise<void>;
    /** Sets the menu of the application's icon. The event `shortcut` tells which item the user has chosen. */
    setShortcuts(shortcuts: { id: string | null; title: string; description: string }[]): Promise<void>;
    /** Ends the whole application and starts it again. */
    restart(): Promise<void>;
  };
  screen: {
    lock(orientation: string): Promise<void>;
    unlock(): Promise<void>;
    darkenStatusBar(): Promise<void>;
    keepAwake(on: boolean): Promise<void>;
  };
  /** Stores the client's data on the device, as texts. */
  texts: {
    read(key: string): Promise<string | null>;
    write(key: string, text: string): Promise<void>;
    remove(key: string): Promise<void>;
  };
  /**
   * Works with files. Has the same functions as in the desktop application, and also `pick`, which lets the user choose
   * files. The event `transfer` tells how far a download or upload is.
   */
  files: HostApi['files'] & {
    /** Lets the user choose files. Resolves with null if the user cancels. */
    pick(kind: string, multiple: boolean): Promise<PhoneFile[] | null>;
  };
  photos: {
    albums(): Promise<{ id: string; name: string }[]>;
    createAlbum(name: string): Promise<void>;
    /**
     * Saves a picture, given as a data URL, in the album with this id. Without `album`, the picture is saved among the
     * device's photos.
     */
    save(photo: { album?: string; name: string; picture: string }): Promise<void>;
  };
  sharing: {
    copyText(text: string): Promise<void>;
    /** `picture` is a data URL. */
    copyImage(picture: string): Promise<void>;
    /**
     * Opens the system's own sheet for sharing a file, which is given as a data URL. Resolves when the sheet is closed.
     */
    openSheet(file: string): Promise<void>;
    /** Opens an address outside the application. */
    openOutside(address: string): Promise<void>;
  };
  /** Shows another site in a window above the client. The site gets no host object. */
  browser: {
    open(address: string, options: string): Promise<void>;
    /** Runs a script in the page that this window shows. Resolves with the value of the script's last statement. */
    run(script: string): Promise<unknown>;
    close(): Promise<void>;
  };
  newBoxes: Pick<HostApi['newBoxes'], 'ask'>;
  wifi: {
    /** This device's address in the network, if it has one. */
    address(): Promise<string | null>;
    /** Asks the user for a permission of the system. Resolves with false if the user refuses. */
    request(permission: string): Promise<boolean>;
    scan(): Promise<string[]>;
    suggest(network: string, password: string, security: 'WPA'): Promise<void>;
    /** Joins a network after the system has asked the user. Resolves with false if the user refuses. */
    connect(network: string, password: string, security: 'WPA'): Promise<boolean>;
    current(): Promise<string>;
    removeSuggestion(network: string, password: string, security: 'WPA'): Promise<void>;
  };
  beacons: {
    /** Starts to listen for Bluetooth advertisements. Each one arrives as the event `beacon`. */
    start(): Promise<void>;
    stop(): Promise<void>;
  };
  /** Adds a box to the menu of the system's own screen mirroring (`spoof`), or removes it (`clear`). */
  airplay: {
    spoof(name: string, ip: string, mac: string, publicKey: string, boxId: string, port: number): Promise<void>;
    clear(): Promise<void>;
  };
  ports: HostApi['ports'];
  films: {
    /**
     * Lets a box play a file of this device. Resolves when the box is reached. The event `film.ended` follows when the
     * connection to the box is closed.
     */
    serve(film: { host: string; port: number; path: string }): Promise<void>;
  };
  plugins: {
    /** Starts an action of a plugin. The plugin's answers arrive as events `plugin` with this id. */
    run(id: number, service: string, action: string, args: unknown[]): Promise<void>;
    /** Returns what the plugins have logged in this folder since the last call, and empties their files. */
    takeLogs(folder: string): Promise<{ name: string; text: string }[]>;
  };
}

export interface PhoneEvents {
  link: string;
  pause: null;
  resume: null;
  back: null;
  /** The id of the shortcut that the user has chosen. */
  shortcut: string;
  transfer: Transfer;
  beacon: Beacon;
  /** The connection to a box that played a film is closed. The text is the film's path. */
  'film.ended': string;
  'browser.begins': string;
  'browser.loaded': string;
  'browser.closed': null;
  /** An answer of a plugin to the action with this id. With `goesOn`, more answers will follow. */
  plugin: { id: number; says: unknown; goesOn?: boolean } | { id: number; fails: unknown };
}

/** A Bluetooth advertisement. Its bytes are numbers from 0 to 255. */
export interface Beacon {
  id: string;
  name?: string;
  rssi: number;
  /** On Android this is the advertisement as it was sent, on iOS it is its parts by name. */
  advertising: number[] | { kCBAdvDataServiceData?: Record<string, number[]> };
}
