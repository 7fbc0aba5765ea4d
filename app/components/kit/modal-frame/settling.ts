import { cancel, later, schedule } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import { modifier } from 'ember-modifier';
import { isFocusFree } from '../../../lib/util/focus.ts';
import { SETTLES_IN_MS } from '../../../lib/util/presses.ts';

const isGiven = (reason: unknown) => reason !== undefined && reason !== false;

/**
 * Disables the buttons of a dialog for half a second after they have appeared or moved, because the user may already be
 * pressing there. The dialog passes a value, the reason, that changes whenever its buttons move. Without a reason the
 * buttons are never disabled.
 */
export default class Settling {
  /**
   * When there is a new `reason`, the buttons are disabled for half a second. Then `over` gets the value of `reason`,
   * which enables the buttons again.
   */
  @tracked private over: unknown = this;
  /**
   * The last value of `reason` for which the buttons were disabled and are enabled again. The modifier `follow` reads
   * this member and not `over`: `over` is tracked, so `follow` would run again at each of its changes.
   */
  #settled: unknown;
  #focused: Element | null = null;

  constructor(private reason: () => unknown) {}

  /**
   * Tells whether the buttons must be disabled now. The template reads this during the render, so the buttons are
   * disabled in the same moment in which they move.
   */
  get isGoingOn() {
    const reason = this.reason();
    return isGiven(reason) && reason !== this.over;
  }

  follow = modifier((content: Element, [reason]: [unknown]) => {
    // The modifier also runs when `reason` stays the same, for example when a list was only fetched again. The buttons
    // haven't moved then, and stay enabled.
    if (reason === this.#settled) return undefined;
    this.#settled = undefined;
    if (!isGiven(reason)) return undefined;
    // `reason` gets a new value whenever the dialog's buttons move. Forget the last value, so that the buttons are
    // disabled again if it comes back.
    this.over = this;
    // A button loses the focus when it is disabled. Remember the button, to give the focus back to it later.
    if (content.contains(document.activeElement)) this.#focused = document.activeElement;
    const end = later(() => {
      this.over = reason;
      this.#settled = reason;
      schedule('afterRender', this.returnFocus);
    }, SETTLES_IN_MS);
    return () => cancel(end);
  });

  private returnFocus = () => {
    if (isFocusFree() && this.#focused instanceof HTMLElement) this.#focused.focus();
    this.#focused = null;
  };
}
