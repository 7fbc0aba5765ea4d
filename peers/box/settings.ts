import type { Room } from './room.ts';
import type { Call } from './types.ts';

const MINUTE = 60;
const SECOND = 1000;

type Setting = 'access_mode' | 'chain_echo' | 'room_mute' | 'signage_disable';

/** How long changed settings still hold. */
export class Settings {
  #ends = new Map<Setting, { at: number; clock: NodeJS.Timeout }>();

  /** In seconds, as clients read them. */
  get timeouts() {
    const left = [...this.#ends].map(([key, { at }]) => [`${key}_timeout`, Math.ceil((at - Date.now()) / SECOND)]);
    return Object.fromEntries(left) as Record<string, number>;
  }

  hold(key: Setting, seconds: number | null, end: () => void) {
    clearTimeout(this.#ends.get(key)?.clock);
    this.#ends.delete(key);
    if (seconds === null) return;
    const clock = setTimeout(end, seconds * SECOND).unref();
    this.#ends.set(key, { at: Date.now() + seconds * SECOND, clock });
  }

  reset() {
    for (const { clock } of this.#ends.values()) clearTimeout(clock);
    this.#ends.clear();
  }
}

/** The displays show a code as long as the room asks for one. */
const codeFor = (accessMode: unknown) =>
  accessMode === 'code' ? String(Math.floor(1000 + Math.random() * 9000)) : null;

function apply(room: Room, key: Setting, value: unknown, seconds: number | null) {
  const usual = room.state[`${key}_default`];
  room.settings.hold(key, seconds, () => apply(room, key, usual, null));
  const changes = { [key]: value, [`${key}_default`]: usual, [`${key}_timeout`]: seconds };
  room.set(key === 'access_mode' ? { ...changes, room_code: codeFor(value) } : changes);
}

/** A setting holds for some minutes; then the room's own comes back. */
export const setting =
  (key: Setting) =>
  (room: Room, { data }: Call) => {
    apply(room, key, data[key], typeof data.timeout === 'number' ? data.timeout * MINUTE : null);
  };
