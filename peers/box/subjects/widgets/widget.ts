const SECOND = 1000;
/** In ms. For so long at least the class sees that the time is up. */
const SHORTEST_ALERT = 3000;

export interface Config {
  type: 'clock' | 'stopwatch' | 'timer';
  data: {
    title?: string;
    style?: 'analog' | 'digital' | 'hybrid';
    alert_seconds?: number;
    audio_alert?: boolean;
    repeats?: number;
    seconds?: number;
  };
}

/** What the display page draws from. */
export interface Reading {
  /** In ms, when it was last started or stopped. */
  shown: number;
  /** The time of that start by `Date.now()`, or null while it stands still. */
  since: number | null;
  laps: number[];
}

/** A clock, a stopwatch or a countdown on a display. */
export class Widget {
  onChange = () => {};
  onEnd = () => {};

  /** How long it has run since its beginning, without the current run. In ms. */
  #before = 0;
  #since: number | null = null;
  #laps: number[] = [];
  #isEnding = false;
  #isReady = false;
  #repeats: number;
  #next?: NodeJS.Timeout;

  constructor(readonly config: Config) {
    this.#repeats = config.data.repeats ?? 0;
  }

  get record() {
    return {
      ending: this.#isEnding,
      has_audio: this.config.data.audio_alert === true,
      playing: this.#since !== null || this.#isEnding,
      ready: this.#isReady,
      widget_config: this.config,
    };
  }

  get reading(): Reading {
    return { laps: this.#laps, shown: this.#before, since: this.#since };
  }

  /** A countdown runs from the start. A stopwatch waits for the signal. */
  begin() {
    this.#isReady = true;
    if (this.config.type === 'timer') this.play();
    else this.onChange();
  }

  play() {
    if (this.#since !== null || this.#isEnding) return;
    this.#since = Date.now();
    if (this.config.type === 'timer') this.#next = setTimeout(() => this.#alert(), this.#length - this.#before);
    this.onChange();
  }

  pause() {
    if (this.#isEnding) return;
    this.#hold();
    this.onChange();
  }

  reset() {
    this.#hold();
    this.#before = 0;
    this.#laps = [];
    this.onChange();
  }

  lap() {
    this.#laps = [...this.#laps, this.#elapsed];
    this.onChange();
  }

  end() {
    clearTimeout(this.#next);
  }

  get #length() {
    return (this.config.data.seconds ?? 0) * SECOND;
  }

  get #elapsed() {
    return this.#before + (this.#since === null ? 0 : Date.now() - this.#since);
  }

  #hold() {
    clearTimeout(this.#next);
    this.#before = this.#elapsed;
    this.#since = null;
  }

  /** The time is up. After the alert it begins anew, or leaves the display. */
  #alert() {
    this.#since = null;
    this.#before = this.#length;
    this.#isEnding = true;
    const length = (this.config.data.alert_seconds ?? 0) * SECOND;
    this.#next = setTimeout(() => this.#goOn(), Math.max(length, SHORTEST_ALERT));
    this.onChange();
  }

  #goOn() {
    this.#isEnding = false;
    if (this.#repeats === 0) {
      this.onEnd();
      return;
    }
    this.#repeats -= 1;
    this.#before = 0;
    this.play();
  }
}
