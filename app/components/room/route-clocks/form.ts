import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import type { TextKey } from '../../../lib/texts.ts';

/** The settings of one widget, and how it gets on the displays. */
export default abstract class WidgetForm extends DuruComponent {
  abstract type: 'clock' | 'stopwatch' | 'timer';
  abstract failureText: TextKey;

  @tracked title = '';
  /** The user is choosing the displays. */
  @tracked showPlayOverlay = false;

  /** What the box needs to know besides the type. */
  abstract get data(): object;

  reset() {
    this.title = '';
  }

  handlePlay = () => {
    const { inPresenterControl, isMultiDisplay } = this.socket;
    if (!inPresenterControl || !isMultiDisplay) return this.playScreens();
    this.showPlayOverlay = true;
    return undefined;
  };

  /** Without screens the box takes all that this user may use. */
  playScreens = async (screens?: number[]) => {
    try {
      await this.socket.displayWidget({ type: this.type, data: this.data }, screens);
      if (this.isDestroying) return;
      this.reset();
    } catch (error) {
      this.logger.warn('failed to display a widget', { type: this.type, error });
      if (this.isDestroying) return;
      this.notifications.showWarning(this.t(this.failureText));
    }
    this.handleHidePlayOverlay();
  };

  handleHidePlayOverlay = () => {
    this.showPlayOverlay = false;
  };
}
