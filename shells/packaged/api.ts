import type { Bounds, HostApi, WindowState } from '../desktop/api.ts';

/**
 * What the client's page can ask of the host on Chromebooks, where the client is a packaged application of the browser.
 * Each call reaches the host as JSON.
 */
export interface PackagedAppApi extends PackagedAppWishes {
  shell: 'chrome';
  /**
   * Returns the path of a file that the user has chosen. With it, the client can open the file again after a restart.
   */
  pathOf(file: File): Promise<string>;
  /** Calls the handler at each event with this name. Returns a function that removes the handler. */
  on<Name extends keyof PackagedAppEvents>(name: Name, handler: (data: PackagedAppEvents[Name]) => void): () => void;
}

export interface PackagedAppWishes {
  background: {
    /**
     * Tells the application that the page is ready for the event `launch`. After each reload, the page must call this
     * again.
     */
    connect(): Promise<void>;
  };
  system: {
    /** The languages that the browser's user reads, the best one first. */
    languages(): Promise<string[]>;
    addresses(): Promise<{ adapter: string; address: string }[]>;
    openOutside(address: string): Promise<void>;
    keepAwake(on: boolean): Promise<void>;
  };
  /** The application's own frameless window. Sizes are those of the page in it. */
  window: Pick<HostApi['window'], 'show' | 'hide' | 'minimise' | 'fullscreen'> & {
    state(): Promise<WindowState>;
    /** Leaves full screen and the minimised or maximised state. */
    restore(): Promise<void>;
    /** Moves and resizes the window. It first returns to its normal state. */
    place(bounds: Partial<Bounds>): Promise<void>;
    maximise(): Promise<void>;
    /** Sets limits for the size of the window, and resizes the window if it breaks them. Null removes a limit. */
    limit(limits: Limits): Promise<void>;
    keepOnTop(on: boolean): Promise<void>;
    close(): Promise<void>;
  };
  capture: {
    /**
     * Lets the user choose what to share. The next `getDisplayMedia` then shares it without a click of the user.
     * Resolves with null if the user cancels.
     */
    choose(sources: ('screen' | 'audio')[]): Promise<{ hasSound: boolean } | null>;
  };
  /** The window of an emergency. It reads from `texts` what it has to show, and writes the user's answer there. */
  alert: {
    /** Resolves when the emergency's window is open. */
    open(): Promise<void>;
    /** Brings the emergency's window to the front and into full screen. */
    cover(): Promise<void>;
    close(): Promise<void>;
  };
  /**
   * The pages of other sites that the client shows in frames. `view` is always the name of such a frame. Events that
   * begin with `view.` tell what happens in it.
   */
  views: {
    /**
     * Runs one of the client's files in each page of the view, before the page's own scripts and isolated from them.
     * The file can read the client's origin from `clientOrigin`.
     */
    addScript(view: string, file: string): Promise<void>;
    /** Signs the user out of all sites that the client shows in frames. */
    forgetUsers(): Promise<void>;
  };
  /** The page can read only files that the user has once chosen, at an address that the host returns. */
  files: Pick<HostApi['files'], 'address' | 'stat' | 'hash'> & {
    /**
     * Lets the user choose where to save a new file. The page sends the content to the returned address, by PUT.
     * Resolves with null if the user cancels.
     */
    save(name: string): Promise<string | null>;
  };
  ports: HostApi['ports'];
  films: HostApi['films'];
  /** Stores the client's data on the device, as texts. The event `stored` tells of each change. */
  texts: {
    read(key: string): Promise<string | null>;
    write(key: string, text: string): Promise<void>;
    remove(key: string): Promise<void>;
  };
  /**
   * The storage in which earlier versions of the application kept their texts. The browser copies it to all devices of
   * its user. The client only reads and removes the old texts.
   */
  sharedTexts: Pick<PackagedAppWishes['texts'], 'read' | 'remove'>;
}

export interface PackagedAppEvents {
  /** The connection to a box that played a film is closed. The text is the film's path. */
  'film.ended': string;
  launch: Launch;
  /** The window has another state, such as full screen. */
  'window.changed': WindowState['state'];
  'alert.changed': null;
  'alert.closed': null;
  /** Whether the user is at the device: "active", "idle" or "locked". */
  idle: string;
  'view.begins': { view: string; address: string };
  'view.loaded': { view: string };
  'view.failed': { view: string; reason: string };
  /** The page in this frame has written a line to its console. */
  'view.logged': { view: string; level: 'info' | 'warn' | 'error'; text: string };
  /** The text with this key has changed. `text` is null if it was removed. */
  stored: { key: string; text: string | null };
}

/**
 * `launchArgs`: the user has followed a link, which may also have started the application. `foregrounded`: the user has
 * started the running application again, without a link.
 */
export type Launch = { message: 'launchArgs'; url: string } | { message: 'foregrounded' };

type Size = Pick<Bounds, 'width' | 'height'>;

export interface Limits {
  smallest?: Size | null;
  largest?: Size | null;
}
