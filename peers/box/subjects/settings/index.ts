/*
 * Holds the room's settings, some of which can change for a limited time. For those, `apply`
 * writes the value, its default and its timeout to the state, while a `Settings` object per room
 * keeps the timer. When the timer fires, `apply` runs again with the default and no timeout. The
 * computed timeouts give clients the seconds that are left now, not those first asked for.
 */
import type { Room } from '../../room.ts';
import { perRoom, type Kind, type Request, type Subject } from '../../subject.ts';

const MINUTE_S = 60;
const SECOND_MS = 1000;

type Setting = 'access_mode' | 'chain_echo' | 'room_mute' | 'signage_disable';

declare module '../../room.ts' {
  interface State {
    access_mode: string;
    access_mode_default: string;
    access_mode_timeout: number | null;
    chain_echo: boolean;
    chain_echo_default: boolean;
    chain_echo_timeout: number | null;
    /** Null when the room asks for no code. */
    room_code: string | null;
    room_mute: boolean;
    room_mute_default: boolean;
    room_mute_timeout: number | null;
    signage_disable: boolean;
    signage_disable_default: boolean;
    signage_disable_timeout: number | null;

    enable_quadrants: boolean | null;
    portrait_mode: boolean;
    presenter_lock: boolean;
    privacy_mode: boolean;
    quadrants: boolean;
    signage_lock: boolean;
    student_lock: boolean;
  }
}

/** Remembers until when changed settings are valid. */
class Settings {
  /**
   * Only settings with a running timeout have an entry; `hold` deletes it when the default
   * returns.
   */
  #ends = new Map<Setting, { at: number; clock: NodeJS.Timeout }>();

  /** The seconds for which each changed setting is still valid, under the names that clients know. */
  get timeouts() {
    // Rounds up, so 90.2 seconds left are reported as 91, and a value that is still valid doesn't
    // show as 0.
    const left = [...this.#ends].map(([key, { at }]) => [`${key}_timeout`, Math.ceil((at - Date.now()) / SECOND_MS)]);
    return Object.fromEntries(left) as Record<string, number>;
  }

  /**
   * Replaces the timeout of a setting. The earlier clock must stop first, or it would end the new
   * value too soon. Null means that the value stays until the next change.
   */
  hold(key: Setting, seconds: number | null, end: () => void) {
    clearTimeout(this.#ends.get(key)?.clock);
    this.#ends.delete(key);
    if (seconds === null) return;
    const clock = setTimeout(end, seconds * SECOND_MS).unref();
    this.#ends.set(key, { at: Date.now() + seconds * SECOND_MS, clock });
  }

  /**
   * Without this, a timer from before the reset could still change the settings afterwards.
   */
  reset() {
    for (const { clock } of this.#ends.values()) clearTimeout(clock);
    this.#ends.clear();
  }
}

const settingsOf = perRoom(() => new Settings());

/** Creates a room code, when this access mode needs one. */
const codeFor = (accessMode: unknown) =>
  accessMode === 'code' ? String(Math.floor(1000 + Math.random() * 9000)) : null;

/**
 * Sets a value and plans the return to the default. For example, `room_mute` true with a timeout
 * of 5 minutes arrives here as 300 seconds; after that, `room_mute` is false again and its timeout
 * null.
 */
function apply(room: Room, key: Setting, value: unknown, seconds: number | null) {
  const usual = room.state[`${key}_default`];
  settingsOf(room).hold(key, seconds, () => apply(room, key, usual, null));
  const changes = { [key]: value, [`${key}_default`]: usual, [`${key}_timeout`]: seconds };
  // The room code changes together with the access mode. Each call with `code` draws a new number
  // from 1000 to 9999, and any other mode, also one that returns by timeout, removes the code.
  room.set(key === 'access_mode' ? { ...changes, room_code: codeFor(value) } : changes);
}

/** Defines a request that changes a setting. After an optional timeout in minutes, the room's default comes back. */
const setting = (key: Setting, kind: Kind, versions?: [number, number]): Request => ({
  must: { [key]: kind },
  may: { timeout: 'number', version: 'number' },
  isForPresenters: true,
  versions,
  answer: (room, { data }) => {
    // Clients send minutes, but the state and the timers count in seconds.
    apply(room, key, data[key], typeof data.timeout === 'number' ? data.timeout * MINUTE_S : null);
  },
});

export default {
  // The `quadrants` option only decides `enable_quadrants`; the `quadrants` state itself starts as
  // false.
  state: ({ quadrants = true }) => ({
    access_mode: 'normal',
    access_mode_default: 'normal',
    access_mode_timeout: null,
    chain_echo: false,
    chain_echo_default: false,
    chain_echo_timeout: null,
    room_code: null,
    room_mute: false,
    room_mute_default: false,
    room_mute_timeout: null,
    signage_disable: false,
    signage_disable_default: false,
    signage_disable_timeout: null,

    enable_quadrants: quadrants,
    portrait_mode: false,
    presenter_lock: false,
    privacy_mode: false,
    quadrants: false,
    signage_lock: false,
    student_lock: false,
  }),
  computed: (room) => settingsOf(room).timeouts,
  onReset: (room) => settingsOf(room).reset(),
  requests: {
    set_config: {
      may: 'anything',
      versions: [1, 4],
      oldVersions: [],
      // Replaces the device's whole configuration. `startStream` later reads the frame rate,
      // quality and resolution from it.
      answer: (_room, { data, device }) => void (device.config = data),
    },
    set_access_mode: setting('access_mode', 'string'),
    set_room_mute: setting('room_mute', 'boolean', [1, 2]),
    set_chain_echo: setting('chain_echo', 'boolean', [1, 2]),
    set_signage_disable: setting('signage_disable', 'boolean', [1, 2]),
    set_quadrants: {
      must: { quadrants: 'boolean' },
      may: { timeout: 'number', version: 'number' },
      isForPresenters: true,
      versions: [1, 2],
      answer: (room, { data }) => room.set({ quadrants: data.quadrants === true }),
    },
  },
} satisfies Subject;
