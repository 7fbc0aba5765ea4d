import { cancel, later, schedule } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import { modifier } from 'ember-modifier';
import { isFocusFree } from '../../../lib/util/focus.ts';

/** In ms. So late can the second press of a hurried double press come. */
export const SETTLES_IN = 500;

const isGiven = (reason: unknown) => reason !== undefined && reason !== false;

/**
 * Buttons that have just appeared, or moved, under a pressing finger don't count yet. They wait when the dialog shows,
 * and again whenever the reason changes; without a reason they never wait.
 */
export default class Settling {
  /** The reason for which the buttons have waited long enough. */
  @tracked private over: unknown = this;
  /** The same, for the modifier: it would run again whenever the other one changes. */
  #settled: unknown;
  #focused: Element | null = null;

  constructor(private reason: () => unknown) {}

  /** Asked while the dialog is drawn: no press falls between the buttons' move and the beginning of their wait. */
  get isGoingOn() {
    const reason = this.reason();
    return isGiven(reason) && reason !== this.over;
  }

  follow = modifier((content: Element, [reason]: [unknown]) => {
    // A list that was only fetched anew gives the same reason once more.
    if (reason === this.#settled) return undefined;
    this.#settled = undefined;
    if (!isGiven(reason)) return undefined;
    // A reason that comes back is a new one.
    this.over = this;
    // A button that waits loses the focus.
    if (content.contains(document.activeElement)) this.#focused = document.activeElement;
    const end = later(() => {
      this.over = reason;
      this.#settled = reason;
      schedule('afterRender', this.returnFocus);
    }, SETTLES_IN);
    return () => cancel(end);
  });

  private returnFocus = () => {
    if (isFocusFree() && this.#focused instanceof HTMLElement) this.#focused.focus();
    this.#focused = null;
  };
}
