/**
 * Counts down and hands a new record to `push` after changes and once a second while it runs. The
 * time left is `#rest`, less the time since `#startedAt` while the phase is `start`. `#hold` moves
 * the passed time into `#rest` and stops the ticking, so methods that change the time call it
 * first. At zero, the phase is `end` for three seconds, and then the clock resets.
 */
const DURATION_MS = 300_000;
const LOW_MS = 6000;
const SECOND_MS = 1000;
/** How long the displays say that the time is up. */
const ENDED_MS = 3000;

/** The countdown that displays show beside their content. */
export class Clock {
  duration = DURATION_MS;
  position = 'top_left';
  visible = false;
  ownerSessionId: string | null = null;
  phase: 'prestart' | 'start' | 'pause' | 'end' = 'prestart';

  #rest = DURATION_MS;
  #startedAt = 0;
  #ticking?: NodeJS.Timeout;
  #ending?: NodeJS.Timeout;

  constructor(private push: (timer: object) => void) {}

  get remainingTime() {
    // `performance.now` isn't affected when the system's time is changed.
    const passed = this.phase === 'start' ? performance.now() - this.#startedAt : 0;
    return Math.max(0, Math.round(this.#rest - passed));
  }

  get record() {
    const { duration, ownerSessionId, position, remainingTime, visible } = this;
    // With 5999 ms left, a running clock reports `low`; with 6000 ms it still reports `start`.
    const low = remainingTime < LOW_MS;
    const phase = {
      prestart: 'prestart',
      start: low ? 'low' : 'start',
      pause: low ? 'pause_low' : 'pause',
      end: 'end',
    }[this.phase];
    return { duration, ownerSessionId, phase, position, remainingTime, visible };
  }

  set(changes: Partial<Pick<Clock, 'position' | 'visible'>>) {
    Object.assign(this, changes);
    this.push(this.record);
  }

  start(owner: string) {
    if (this.phase === 'start') return;
    this.ownerSessionId = owner;
    this.visible = true;
    this.#startedAt = performance.now();
    this.phase = 'start';
    this.#ticking = setInterval(() => this.#tick(), SECOND_MS);
    this.push(this.record);
  }

  pause() {
    this.#hold();
    if (this.phase === 'start') this.phase = 'pause';
    this.push(this.record);
  }

  adjust(difference: number) {
    this.#hold();
    this.#rest = Math.max(0, this.#rest + difference);
    // With 200 of 300 seconds left, adding 60 gives 260 of 360. Taking 250 away gives 0 of 50, and
    // the duration never falls below the rest.
    this.duration = Math.max(this.#rest, this.duration + difference);
    if (this.phase === 'start') this.#ticking = setInterval(() => this.#tick(), SECOND_MS);
    this.push(this.record);
  }

  reset(duration = DURATION_MS, position = this.position) {
    this.#hold();
    clearTimeout(this.#ending);
    this.#rest = duration;
    this.phase = 'prestart';
    this.ownerSessionId = null;
    this.duration = duration;
    this.set({ position });
  }

  end() {
    if (this.phase === 'prestart' && !this.visible) return;
    // Must come before `reset`, which pushes the record.
    this.visible = false;
    this.reset();
  }

  /** Stops the clock where it stands. */
  #hold() {
    // The order matters: `remainingTime` still needs the old `#startedAt`.
    this.#rest = this.remainingTime;
    this.#startedAt = performance.now();
    clearInterval(this.#ticking);
  }

  #tick() {
    if (this.remainingTime === 0) {
      this.#hold();
      this.phase = 'end';
      // Passes the duration on, because without it `reset` would return to five minutes.
      this.#ending = setTimeout(() => this.reset(this.duration), ENDED_MS);
    }
    this.push(this.record);
  }
}
