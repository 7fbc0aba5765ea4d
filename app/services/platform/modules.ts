import type Logger from '../../lib/logger/index.ts';
import { booleanP, numberP, objectP, stringP, unknownP, type Validated } from '../../lib/validation/index.ts';

/** Where a display lies on the desktop. */
export const geometryP = objectP({ height: numberP, scale: numberP, width: numberP, x: numberP, y: numberP });
export type Geometry = Validated<typeof geometryP>;

const inputs = {
  getScreenSize: geometryP,
  mouseClick: unknownP,
  mouseMove: unknownP,
  pen: unknownP,
  touch: unknownP,
};

/** What comes with the desktop application and reaches what a page can't: each call, with what it answers. */
export const MODULES = {
  audio: {
    hasDuruAudioDevice: booleanP,
    mute: unknownP,
    setToDefaultAudio: unknownP,
    setToDuruAudio: unknownP,
    unmute: unknownP,
  },
  /** Hears the beacons of boxes. */
  bluetooth: { start: unknownP, stop: unknownP },
  /** Announces a display in this network as a receiver of the system's own mirroring. */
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
  /** The menu of the separate display, in the menu bar and the dock of macOS. */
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

/** The event "log" has a level, a category and a text. */
export function logLine(logger: Logger, [level, category, text]: unknown[]) {
  logger[LEVELS.get(level) ?? 'error'](`[${String(category)}] ${String(text)}`);
}

/** What a module says without being asked, such as "log". When it has ended, that is "ended". */
export type Heard = (event: string, ...data: unknown[]) => void;

export interface NativeModules {
  isInstalled: (name: ModuleName) => boolean;
  /** Starts a module for one purpose. Rejects where it is missing. */
  load: <Name extends ModuleName>(name: Name, heard?: Heard) => Promise<Module<Name> & { end: () => void }>;
  /** The module that all have in common. It is loaded on first use, and again after it has died. */
  use: <Name extends ModuleName>(name: Name) => Promise<Module<Name>>;
  /** Hears the module that all have in common. Returns what ends the listening. */
  listen: (name: ModuleName, heard: Heard) => () => void;
}
