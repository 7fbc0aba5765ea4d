import { cancel, later, schedule } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import { modifier } from 'ember-modifier';
import { isFocusFree } from '../../../lib/util/focus.ts';

/** The buttons wait for this time, because the second press of a hurried double press can come this late. */
export const SETTLES_IN_MS = 500;

const isGiven = (reason: unknown) => reason !== undefined && reason !== false;

/**
 * Disables the buttons of a dialog for a moment after they have appeared or moved, because the user may already be
 * pressing there. This happens when the dialog opens and whenever the reason changes. Without a reason it never
 * happens.
 */
export default class Settling {
  /** The last reason for which the buttons have waited long enough. */
  @tracked private over: unknown = this;
  /** An untracked copy of `over` for the modifier, which would otherwise run again at each change. */
  #settled: unknown;
  #focused: Element | null = null;

  constructor(private reason: () => unknown) {}

  /** Is read during the render, so the buttons are disabled in the same moment in which they move. */
  get isGoingOn() {
    const reason = this.reason();
    return isGiven(reason) && reason !== this.over;
  }

  follow = modifier((content: Element, [reason]: [unknown]) => {
    // The modifier also runs when the reason stays the same, for example when a list was only fetched again.
    if (reason === this.#settled) return undefined;
    this.#settled = undefined;
    if (!isGiven(reason)) return undefined;
    // Forget the last reason, so that the buttons wait again if it comes back.
    this.over = this;
    // A button loses the focus when it is disabled. Remember it, to give the focus back.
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
