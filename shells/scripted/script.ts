/**
 * Follows a script in which a test or a developer says what the user of a device does, and which calls fail.
 * The file `$DURU_SCRIPTS/host.json` holds rules for calls, such as `{ "wifi.scan": { "refuse": "no radio" } }`. It is
 * read again for each call. Each line that is added to `host.orders` is an event for the page (`{ "raise": "back" }`)
 * or a step of the host itself (`{ "launch": ["duru:/12"] }`). Each call is noted in `host.calls`.
 */
import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

export interface Rule {
  /** How long the host waits before it runs, answers or refuses the call, in ms. */
  delay?: number;
  /** The call fails with this text. */
  refuse?: string;
  /** The call never gets an answer. */
  silent?: boolean;
  /** The result of the call, in place of the host's own. */
  answer?: unknown;
}

export interface Order {
  raise?: string;
  data?: unknown;
  launch?: string[];
}

type Wish = (...args: any[]) => unknown;
type Api = Record<string, Record<string, Wish>>;

const folder = process.env.DURU_SCRIPTS;
const read = (name: string) => {
  const path = folder && join(folder, `host.${name}`);
  return path && existsSync(path) ? readFileSync(path, 'utf8') : '';
};

/**
 * Wraps a host's functions: each call is noted and follows its rule in `host.json`. Calls without a rule run the given
 * function.
 */
export function scripted<Wishes extends object>(api: Wishes): Wishes {
  const direct =
    (name: string, wish: Wish) =>
    async (...args: unknown[]) => {
      if (folder) appendFileSync(join(folder, 'host.calls'), `${JSON.stringify({ wish: name, args })}\n`);
      const rules = JSON.parse(read('json') || '{}') as Record<string, Rule>;
      const { answer, delay = 0, refuse, silent } = rules[name] ?? {};
      if (silent) return new Promise(() => {});
      await wait(delay);
      if (refuse !== undefined) throw new Error(refuse);
      return answer === undefined ? wish(...args) : answer;
    };
  return Object.fromEntries(
    Object.entries(api as Api).map(([group, wishes]) => [
      group,
      Object.fromEntries(Object.entries(wishes).map(([name, wish]) => [name, direct(`${group}.${name}`, wish)])),
    ]),
  ) as Wishes;
}

/** Calls `follow` for each line that is added to the file `host.orders`. Returns a function that ends this. */
export function followOrders(follow: (order: Order) => void) {
  if (!folder) return () => {};
  const lines = () => read('orders').split('\n').slice(0, -1);
  let done = lines().length; // skips the lines that are in `host.orders` already: they were for earlier starts
  const timer = setInterval(() => {
    const all = lines();
    for (const line of all.slice(done)) follow(JSON.parse(line) as Order);
    done = all.length;
  }, 50);
  return () => clearInterval(timer);
}
