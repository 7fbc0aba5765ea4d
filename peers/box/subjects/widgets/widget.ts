const SECOND_MS = 1000;
/** The display shows at least this long that the time is up. */
const SHORTEST_ALERT_MS = 3000;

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

/** The data from which the display page computes the time on a widget. */
export interface Reading {
  /** The milliseconds that the widget has run, not counting the current run. */
  shown: number;
  /** The time of the last start by `Date.now()`. Null while the widget stands still. */
  since: number | null;
  laps: number[];
}

/** A clock, a stopwatch or a countdown on a display. */
export class Widget {
  onChange = () => {};
  onEnd = () => {};

  /** The milliseconds that the widget ran before the current run. */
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

  /** Starts a countdown at once. A stopwatch waits until somebody starts it. */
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
    return (this.config.data.seconds ?? 0) * SECOND_MS;
  }

  get #elapsed() {
    return this.#before + (this.#since === null ? 0 : Date.now() - this.#since);
  }

  #hold() {
    clearTimeout(this.#next);
    this.#before = this.#elapsed;
    this.#since = null;
  }

  /**
   * Shows that the time is up. After this alert, the countdown starts again if it has repeats left. Otherwise its
   * display ends.
   */
  #alert() {
    this.#since = null;
    this.#before = this.#length;
    this.#isEnding = true;
    const length = (this.config.data.alert_seconds ?? 0) * SECOND_MS;
    this.#next = setTimeout(() => this.#goOn(), Math.max(length, SHORTEST_ALERT_MS));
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
