import { tracked } from '@glimmer/tracking';
import type DuruComponent from '../../../lib/bases/duru-component.ts';
import type { TextKey } from '../../../lib/texts.ts';

export type ClockStyle = 'analog' | 'digital' | 'hybrid';

/** The settings that the user enters for one kind of widget. The form also asks the box to show the widget. */
export abstract class WidgetForm {
  abstract type: 'clock' | 'stopwatch' | 'timer';
  abstract failureText: TextKey;

  @tracked title = '';
  /** Is true while the picker of displays is open. */
  @tracked showPlayOverlay = false;

  constructor(private screen: DuruComponent) {}

  /** The settings of the clock, stopwatch or timer, in the format that the box expects. */
  abstract get data(): object;

  reset() {
    this.title = '';
  }

  handlePlay = () => {
    if (!this.screen.socket.asksForDisplays) return this.playScreens();
    this.showPlayOverlay = true;
    return undefined;
  };

  /** Without `screens`, the box chooses where to show the widget. */
  playScreens = async (screens?: number[]) => {
    const { screen, type } = this;
    try {
      await screen.socket.displayWidget({ type, data: this.data }, screens);
      if (screen.isDestroying) return;
      this.reset();
    } catch (error) {
      screen.logger.warn('failed to display a widget', { type, error });
      if (screen.isDestroying) return;
      screen.notifications.showWarning(screen.t(this.failureText));
    }
    this.handleHidePlayOverlay();
  };

  handleHidePlayOverlay = () => {
    this.showPlayOverlay = false;
  };
}

export class ClockForm extends WidgetForm {
  type = 'clock' as const;
  failureText = 'route_clocks_clock.clocks_error_notification' as const;

  @tracked style: ClockStyle = 'analog';

  get data() {
    return { style: this.style, title: this.title };
  }

  override reset() {
    super.reset();
    this.style = 'analog';
  }
}

export class StopwatchForm extends WidgetForm {
  type = 'stopwatch' as const;
  failureText = 'route_clocks_stopwatch.stopwatch_error_notification' as const;

  get data() {
    return { title: this.title };
  }
}

const HOUR_S = 3600;
const MINUTE_S = 60;

export class TimerForm extends WidgetForm {
  type = 'timer' as const;
  failureText = 'route_clocks_timer.timer_error_notification' as const;

  /** The hours of the timer. Is null while the user has emptied the field and is still in it. */
  @tracked hours: number | null = 0;
  @tracked minutes: number | null = 0;
  @tracked seconds: number | null = 0;
  @tracked repeats: number | null = 0;
  @tracked alertSeconds = 10;
  @tracked audioAlert: 'disabled' | 'enabled' = 'disabled';

  get total() {
    return (this.hours ?? 0) * HOUR_S + (this.minutes ?? 0) * MINUTE_S + (this.seconds ?? 0);
  }

  get data() {
    return {
      alert_seconds: this.alertSeconds,
      audio_alert: this.audioAlert === 'enabled',
      repeats: this.repeats ?? 0,
      seconds: this.total,
      title: this.title,
    };
  }

  override reset() {
    super.reset();
    this.hours = this.minutes = this.seconds = this.repeats = 0;
    this.alertSeconds = 10;
    this.audioAlert = 'disabled';
  }
}
