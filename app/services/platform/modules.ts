import type Logger from '../../lib/logger/index.ts';
import { booleanP, numberP, objectP, stringP, unknownP, type Validated } from '../../lib/validation/index.ts';

/** The place, the size and the scale of one of the computer's monitors. */
const geometryP = objectP({ height: numberP, scale: numberP, width: numberP, x: numberP, y: numberP });
export type Geometry = Validated<typeof geometryP>;

const inputs = {
  getScreenSize: geometryP,
  mouseClick: unknownP,
  mouseMove: unknownP,
  pen: unknownP,
  touch: unknownP,
};

/** The native modules of the desktop application, with their calls and the type of each answer. */
export const MODULES = {
  audio: {
    hasDuruAudioDevice: booleanP,
    mute: unknownP,
    setToDefaultAudio: unknownP,
    setToDuruAudio: unknownP,
    unmute: unknownP,
  },
  /** Receives the Bluetooth signals by which boxes tell devices nearby about their rooms. */
  bluetooth: { start: unknownP, stop: unknownP },
  /** Adds a box to the system's own menu for screen mirroring. */
  dnsspoof: { clear: unknownP, spoof: unknownP },
  extend: {
    getExtend: booleanP,
    getVirtualDisplayId: numberP,
    isInitialized: booleanP,
    setExtend: unknownP,
    start: booleanP,
    stop: unknownP,
  },
  insomnia: { start: unknownP, stop: unknownP },
  /** Shows a menu on the Mac. There, the user chooses during a share which screen of the Mac the room sees. */
  menu: { hide: unknownP, show: unknownP },
  robot: inputs,
  robot_pen: inputs,
  robot_touch: inputs,
  streamer: {
    getNetworkStats: unknownP,
    setAero: unknownP,
    setConsumerCount: unknownP,
    setExtend: unknownP,
    setProfilingMode: unknownP,
    start: unknownP,
    stop: unknownP,
  },
  util: { forceFocus: unknownP, getPrimaryMonitorName: stringP, hasMultipleMonitors: booleanP },
};

export type ModuleName = keyof typeof MODULES;

type Calls<Name extends ModuleName> = (typeof MODULES)[Name];

export type Module<Name extends ModuleName> = {
  [Call in keyof Calls<Name>]: (
    ...args: unknown[]
  ) => Promise<Calls<Name>[Call] extends (input: never) => infer Result ? Value<Result> : never>;
};

type Value<Result> = Result extends { success: true; value: infer Answer } ? Answer : never;

const LEVELS = new Map<unknown, 'info' | 'warn'>([
  ['log', 'info'],
  ['warn', 'warn'],
]);

/** Writes the event "log" of a module into the client's log. The event has a level, a category and a text. */
export function logLine(logger: Logger, [level, category, text]: unknown[]) {
  logger[LEVELS.get(level) ?? 'error'](`[${String(category)}] ${String(text)}`);
}

/**
 * Is called with each event of a module, such as "log". The event "ended" means that the module's process has ended.
 */
export type Heard = (event: string, ...data: unknown[]) => void;

export interface NativeModules {
  isInstalled: (name: ModuleName) => boolean;
  /** Starts a process of the module for this caller only. Rejects when the module is not installed. */
  load: <Name extends ModuleName>(name: Name, heard?: Heard) => Promise<Module<Name> & { end: () => void }>;
  /** Returns the process that all callers share, and starts it if it isn't running. */
  use: <Name extends ModuleName>(name: Name) => Promise<Module<Name>>;
  /**
   * Listens to the events of the module's process that all callers of `use` share. Returns a function that ends the
   * listening.
   */
  listen: (name: ModuleName, heard: Heard) => () => void;
}
