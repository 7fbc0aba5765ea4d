const DURATION = 300_000;
const LOW = 6000;
const SECOND = 1000;
/** How long the displays say that the time is up. */
const ENDED = 3000;

/** The countdown beside what the displays show. */
export class RoomTimer {
  duration = DURATION;
  remainingTime = DURATION;
  position = 'top_left';
  visible = false;
  ownerSessionId: string | null = null;
  phase: 'prestart' | 'start' | 'pause' | 'end' = 'prestart';

  #ticking?: NodeJS.Timeout;

  constructor(private push: (timer: object) => void) {}

  get record() {
    const low = this.remainingTime < LOW;
    const { duration, ownerSessionId, position, remainingTime, visible } = this;
    const phase = {
      prestart: 'prestart',
      start: low ? 'low' : 'start',
      pause: low ? 'pause_low' : 'pause',
      end: 'end',
    };
    return { duration, ownerSessionId, phase: phase[this.phase], position, remainingTime, visible };
  }

  set(changes: Partial<Pick<RoomTimer, 'duration' | 'position' | 'remainingTime' | 'visible'>>) {
    Object.assign(this, changes);
    this.push(this.record);
  }

  start(owner: string) {
    this.ownerSessionId = owner;
    this.phase = 'start';
    this.visible = true;
    clearInterval(this.#ticking);
    this.#ticking = setInterval(() => this.#tick(), SECOND);
    this.push(this.record);
  }

  pause() {
    clearInterval(this.#ticking);
    this.phase = 'pause';
    this.push(this.record);
  }

  reset(duration = DURATION, position = this.position) {
    clearInterval(this.#ticking);
    this.phase = 'prestart';
    this.ownerSessionId = null;
    this.set({ duration, position, remainingTime: duration });
  }

  #tick() {
    this.remainingTime = Math.max(0, this.remainingTime - SECOND);
    if (this.remainingTime === 0) {
      clearInterval(this.#ticking);
      this.phase = 'end';
      setTimeout(() => this.phase === 'end' && this.reset(this.duration), ENDED).unref();
    }
    this.push(this.record);
  }
}
