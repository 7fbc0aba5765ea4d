import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { service } from '@ember/service';
import Modifier, { type ArgsFor } from 'ember-modifier';
import type ClickService from '../../services/click/index.ts';

interface Signature {
  Element: Element;
  Args: { Positional: [callback: () => unknown] };
}

/** Calls a function when the user clicks outside of the element: `<div {{unclick this.close}}>`. */
export default class UnclickModifier extends Modifier<Signature> {
  @service declare click: ClickService;

  #element?: Element;
  #callback?: () => unknown;

  constructor(owner: Owner, args: ArgsFor<Signature>) {
    super(owner, args);
    registerDestructor(this, () => this.click.deregisterGlobalClickHandler(this.handleGlobalClick));
  }

  modify(element: Element, [callback]: [() => unknown]) {
    if (!this.#element) (element as HTMLElement).addEventListener('keydown', this.handleKey);
    this.#element = element;
    this.#callback = callback;
    this.click.registerGlobalClickHandler(this.handleGlobalClick);
  }

  /**
   * Escape closes an open menu and focuses its button. Tab closes the menu when the focus leaves it, because the menu
   * would cover the next controls.
   */
  handleKey = ({ key }: KeyboardEvent) => {
    const opener = this.#element?.querySelector<HTMLElement>('[aria-expanded="true"]');
    if (!opener) return;
    if (key === 'Escape') {
      this.#callback?.();
      opener.focus();
    } else if (key === 'Tab') {
      // The browser moves the focus only after this key event, so look a moment later which element has it.
      window.setTimeout(() => this.handleGlobalClick(document.activeElement));
    }
  };

  handleGlobalClick = (clicked: Element | null) => {
    // A click on a notice doesn't close the menu: notices are above all other content, and the user who closes a notice
    // goes on with the menu below it.
    if (clicked?.closest('[data-notices]')) return;
    if (this.#element?.isConnected && !this.#element.contains(clicked)) this.#callback?.();
  };
}
