const SECRET = /password|token|code$/;

export interface Entry {
  time: string;
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, unknown>;
  body: unknown;
  status?: number;
}

/** This log can be read from outside, so it holds no secrets. */
const masked = (key: string, value: unknown) =>
  SECRET.test(key) && typeof value === 'string' && value ? '•••' : value;

/** The requests of the clients, oldest first. */
export class RequestLog {
  entries: Entry[] = [];

  add(entry: Omit<Entry, 'time'>): Entry {
    const clean = JSON.parse(JSON.stringify(entry), masked) as Omit<Entry, 'time'>;
    const kept = { time: new Date().toISOString(), ...clean };
    this.entries.push(kept);
    return kept;
  }

  clear() {
    this.entries = [];
  }

  /** The method and path of each request, for tests: "GET rooms". */
  get requests() {
    return this.entries.map(({ method, path }) => `${method} ${path}`);
  }
}
