import { isPlainRecord } from '../util/isPlainRecord.ts';
import { sanitise, shortenList } from './sanitise.ts';

type LogLevel = 'debug' | 'info' | 'warn' | 'error';
type ConsoleLevel = LogLevel | 'log';

export interface LogRecord {
  data: unknown[];
  level: ConsoleLevel;
  message: string;
  timestamp: string;
}

export interface LogDump {
  context: Record<string, unknown>;
  recent: LogRecord[];
}

const WEEK_MS = 604_800_000;
const PRUNE_EVERY = 10_000;
/** The log keeps only about this many debug records, because a share logs its statistics every second. */
const MOST_DEBUG = 500;
const CONSOLE_LEVELS = ['debug', 'error', 'info', 'log', 'warn'] as const;

/** Shortens long lists: a reply with all rooms must not stay in memory as long as its log record. */
function withoutLongLists(value: unknown) {
  if (Array.isArray(value)) return shortenList(value);
  if (!isPlainRecord(value)) return value;
  const lists = Object.entries(value).filter((entry): entry is [string, unknown[]] => Array.isArray(entry[1]));
  return lists.length > 0
    ? { ...value, ...Object.fromEntries(lists.map(([key, list]) => [key, shortenList(list)])) }
    : value;
}

/** Drops the oldest debug records, so that they don't push other records out of the log. */
function withoutOldDebug(logs: LogRecord[]) {
  const old = new Set(logs.filter(({ level }) => level === 'debug').slice(0, -MOST_DEBUG));
  return old.size > 0 ? logs.filter((record) => !old.has(record)) : logs;
}

/**
 * The log of the whole client. Components, routes and services log under their class name. Logging is cheap, because
 * secrets are removed only when the log is read.
 */
export default class Logger {
  static context: Record<string, unknown> = {};
  static oldLogs: LogRecord[] = [];
  static logs: LogRecord[] = [];
  static numLogged = 0;
  /**
   * The log drops its oldest records beyond this number. The desktop application writes the log to the disk and lifts
   * this limit.
   */
  static mostLogs = 20_000;
  static originalConsole = Object.fromEntries(
    CONSOLE_LEVELS.map((level) => [level, console[level].bind(console)]),
  ) as Pick<Console, ConsoleLevel>;
  static contextLogger = Logger.createWithName('context');

  static #sanitisedRecords = new WeakSet<LogRecord>();
  static #debugSincePrune = 0;

  constructor(readonly prefix: string) {}

  static create(owner: object) {
    return new Logger(owner.constructor.name);
  }

  static createWithName(name: string) {
    return new Logger(name);
  }

  debug(message: string, ...data: unknown[]) {
    Logger.logAtLevel('debug', this.prefix, message, ...data);
  }

  info(message: string, ...data: unknown[]) {
    Logger.logAtLevel('info', this.prefix, message, ...data);
  }

  warn(message: string, ...data: unknown[]) {
    Logger.logAtLevel('warn', this.prefix, message, ...data);
  }

  error(message: string, ...data: unknown[]) {
    Logger.logAtLevel('error', this.prefix, message, ...data);
  }

  static logAtLevel(level: ConsoleLevel, prefix: string, text: string, ...data: unknown[]) {
    const message = text === '' ? `[${prefix}]` : `[${prefix}] ${text}`;
    this.logs.push({ data: data.map(withoutLongLists), level, message, timestamp: new Date().toISOString() });
    this.consoleAtLevel(level, message, ...data);
    this.numLogged += 1;
    // Remove many records at a time, because removing the first record of a long list is slow.
    if (this.logs.length > this.mostLogs * 1.1) this.logs.splice(0, this.logs.length - this.mostLogs);
    if (level === 'debug') this.#debugSincePrune += 1;
    if (this.#debugSincePrune > MOST_DEBUG && this.mostLogs < Infinity) {
      this.#debugSincePrune = 0;
      this.logs = withoutOldDebug(this.logs);
    }
    if (this.numLogged % PRUNE_EVERY === 0) this.clearOldLogs();
  }

  /** Writes to the page's console alone and records nothing. */
  static consoleAtLevel(level: ConsoleLevel, ...values: unknown[]) {
    this.originalConsole[level](...values);
  }

  static addContext(key: string, value: unknown) {
    const clean = sanitise(value);
    this.context[key] = clean;
    this.consoleAtLevel('info', `[${this.contextLogger.prefix}]`, `${key} =`, clean);
  }

  /**
   * Returns the facts about this client that go with each log. The returned object changes later, so copy it if you
   * need the current values.
   */
  static getContext() {
    return this.context;
  }

  static dump(): LogDump {
    return { context: this.context, recent: [...this.oldLogs, ...this.logs].map((record) => this.#sanitised(record)) };
  }

  /** Returns the records since the last call. The client then writes them to the disk. */
  static logBackup(): LogDump {
    const recent = this.logs.map((record) => this.#sanitised(record));
    this.logs = [];
    this.oldLogs = withoutOldDebug([...this.oldLogs, ...recent]);
    return { context: this.context, recent };
  }

  static clearOldLogs() {
    const now = Date.now();
    this.oldLogs = this.oldLogs.filter(({ timestamp }) => now - Date.parse(timestamp) < WEEK_MS);
  }

  static #sanitised(record: LogRecord) {
    if (!this.#sanitisedRecords.has(record)) {
      record.data = record.data.map((value) => sanitise(value));
      this.#sanitisedRecords.add(record);
    }
    return record;
  }

  static catchUncaught() {
    const logger = this.createWithName('uncaught');
    window.addEventListener('error', ({ message, filename, lineno, colno, error }) =>
      logger.error(`${message} at ${filename}:${lineno}:${colno}`, { error: error as unknown }),
    );
    window.addEventListener('unhandledrejection', ({ reason }) => {
      const error = reason as unknown;
      logger.error(error instanceof Error ? error.message : 'a promise has failed', { error });
    });
  }

  static overrideConsoleLogging() {
    for (const level of CONSOLE_LEVELS) {
      console[level] = (...values: unknown[]) => {
        const [first, ...rest] = values;
        if (typeof first === 'string') this.logAtLevel(level, 'console', first, ...rest);
        else this.logAtLevel(level, 'console', '', ...values);
      };
    }
  }
}

Logger.catchUncaught();
Logger.overrideConsoleLogging();

// Give errors a JSON form. Otherwise JSON would write an error as `{}`.
Object.defineProperty(Error.prototype, 'toJSON', {
  configurable: true,
  writable: true,
  value(this: Error) {
    const names = Object.getOwnPropertyNames(this) as (keyof Error)[];
    return Object.fromEntries(names.map((name) => [name, this[name]]));
  },
});
