import { sanitise } from './sanitise.ts';

export type LogLevel = 'debug' | 'info' | 'warn' | 'error';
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

const WEEK = 604_800_000;
const PRUNE_EVERY = 10_000;
const CONSOLE_LEVELS = ['debug', 'error', 'info', 'log', 'warn'] as const;

/**
 * One history for the whole client. Every component, route and service logs under its class name;
 * secrets leave it only blotted out, and only when somebody takes a dump is that work done.
 */
export default class Logger {
  static context: Record<string, unknown> = {};
  static oldLogs: LogRecord[] = [];
  static logs: LogRecord[] = [];
  static numLogged = 0;
  /** How many records wait for a backup at most. The desktop shell, which backs them up, lifts the limit. */
  static mostLogs = 20_000;
  static originalConsole = Object.fromEntries(
    CONSOLE_LEVELS.map((level) => [level, console[level].bind(console)]),
  ) as Pick<Console, ConsoleLevel>;
  static contextLogger = Logger.createWithName('context');

  static #clean = new WeakSet<LogRecord>();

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
    this.logs.push({ data, level, message, timestamp: new Date().toISOString() });
    this.consoleAtLevel(level, message, ...data);
    this.numLogged += 1;
    // Cut in one piece now and then: taking the first record off a long list each time would be slow.
    if (this.logs.length > this.mostLogs * 1.1) this.logs.splice(0, this.logs.length - this.mostLogs);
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

  /** The live record; copy it to keep what it says now. */
  static getContext() {
    return this.context;
  }

  static dump(): LogDump {
    return { context: this.context, recent: [...this.oldLogs, ...this.logs].map((record) => this.#sanitised(record)) };
  }

  /** Hands out what was logged since the last backup. */
  static logBackup(): LogDump {
    const recent = this.logs.map((record) => this.#sanitised(record));
    this.logs = [];
    this.oldLogs = [...this.oldLogs, ...recent];
    return { context: this.context, recent };
  }

  static clearOldLogs() {
    const now = Date.now();
    this.oldLogs = this.oldLogs.filter(({ timestamp }) => now - Date.parse(timestamp) < WEEK);
  }

  static #sanitised(record: LogRecord) {
    if (!this.#clean.has(record)) {
      record.data = record.data.map((value) => sanitise(value));
      this.#clean.add(record);
    }
    return record;
  }

  static catchUncaught() {
    const logger = this.createWithName('uncaught');
    window.addEventListener('error', ({ message, filename, lineno, colno, error }) =>
      logger.error(`${message} at ${filename}:${lineno}:${colno}`, { error: error as unknown }),
    );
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

// Errors are data like any other in what users send in, but JSON shows them as {}.
Object.defineProperty(Error.prototype, 'toJSON', {
  configurable: true,
  writable: true,
  value(this: Error) {
    const names = Object.getOwnPropertyNames(this) as (keyof Error)[];
    return Object.fromEntries(names.map((name) => [name, this[name]]));
  },
});
