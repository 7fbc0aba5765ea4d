import type { Bounds, HostApi, WindowState } from '../desktop/api.ts';

/** What the client sees of the packaged browser application. Each call crosses the bridge as JSON. */
export interface PackagedAppApi extends PackagedAppWishes {
  shell: 'chrome';
  /** Where a file lies that the user has chosen. Its path opens it again after a restart. */
  pathOf(file: File): Promise<string>;
  /** Returns what ends the listening. */
  on<Name extends keyof PackagedAppEvents>(name: Name, handler: (data: PackagedAppEvents[Name]) => void): () => void;
}

export interface PackagedAppWishes {
  background: {
    /** From now on, and again after each reload, the event `launch` brings what has started the application. */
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
  window: Pick<HostApi['window'], 'show' | 'hide' | 'minimise' | 'restore' | 'fullscreen' | 'state' | 'place'> & {
    maximise(): Promise<void>;
    /** Null lifts a limit. A window beyond the new ones takes the nearest size. */
    limit(limits: Limits): Promise<void>;
    keepOnTop(on: boolean): Promise<void>;
    close(): Promise<void>;
  };
  capture: {
    /**
     * Lets the user choose what to share. The next `getDisplayMedia` takes it, without a click. Null when the user
     * cancels.
     */
    choose(sources: ('screen' | 'audio')[]): Promise<{ hasSound: boolean } | null>;
  };
  /** An emergency in a window of its own. What it shows and what its user answers are texts of the storage. */
  alert: {
    /** Resolves when the window is there. */
    open(): Promise<void>;
    /** Brings it to the front, over the whole screen. */
    cover(): Promise<void>;
    close(): Promise<void>;
  };
  /**
   * Pages of others in frames of the client's page, known by the names of the frames. The events that begin with `view.`
   * tell what they do.
   */
  views: {
    /**
     * Runs one of the client's own files first in each page of the view, apart from the page's own scripts. It finds the
     * client's origin in `clientOrigin`.
     */
    addScript(view: string, file: string): Promise<void>;
    /** Signs out whoever has signed in there. */
    forgetUsers(): Promise<void>;
  };
  /** Only for files that the user has chosen at some time. Bytes never cross the bridge. */
  files: Pick<HostApi['files'], 'address' | 'stat' | 'hash'> & {
    /** Lets the user choose a place for a new file. The page puts its bytes to the address. Null when the user cancels. */
    save(name: string): Promise<string | null>;
  };
  ports: HostApi['ports'];
  films: HostApi['films'];
  /** Texts that outlive the page. The event `stored` tells of each change. */
  texts: {
    read(key: string): Promise<string | null>;
    write(key: string, text: string): Promise<void>;
    remove(key: string): Promise<void>;
  };
  /** Earlier editions kept their texts here, where the browser shares them among its user's devices. */
  sharedTexts: Pick<PackagedAppWishes['texts'], 'read' | 'remove'>;
}

export interface PackagedAppEvents {
  /** The path of the film. */
  'film.ended': string;
  launch: Launch;
  /** The window has another state, such as full screen. */
  'window.changed': WindowState['state'];
  'alert.changed': null;
  'alert.closed': null;
  /** Whether somebody uses the device: "active", "idle" or "locked". */
  idle: string;
  'view.begins': { view: string; address: string };
  'view.loaded': { view: string };
  'view.failed': { view: string; reason: string };
  /** A line in the console of the page. */
  'view.logged': { view: string; level: 'info' | 'warn' | 'error'; text: string };
  /** The key of the text. Null as its value when it was removed. */
  stored: { key: string; text: string | null };
}

/** Somebody has followed a link, or has started the application once more without one. */
export type Launch = { message: 'launchArgs'; url: string } | { message: 'foregrounded' };

type Size = Pick<Bounds, 'width' | 'height'>;

export interface Limits {
  smallest?: Size | null;
  largest?: Size | null;
}
