import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { service } from '@ember/service';
import Modifier, { type ArgsFor } from 'ember-modifier';
import type ClickService from '../../services/click/index.ts';

interface Signature {
  Element: Element;
  Args: { Positional: [callback: () => unknown] };
}

/** Calls back on clicks outside the element: `<div {{unclick this.close}}>`. */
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

  /** Escape closes a menu, too, and the keyboard goes on at its button. Left by Tab, a menu would cover what follows. */
  handleKey = ({ key }: KeyboardEvent) => {
    const opener = this.#element?.querySelector<HTMLElement>('[aria-expanded="true"]');
    if (!opener) return;
    if (key === 'Escape') {
      this.#callback?.();
      opener.focus();
    } else if (key === 'Tab') {
      // The browser moves the focus after this event.
      window.setTimeout(() => this.handleGlobalClick(document.activeElement));
    }
  };

  handleGlobalClick = (clicked: Element | null) => {
    // Notices lie above everything. Whoever closes one goes on with what is open below it.
    if (clicked?.closest('[data-notices]')) return;
    if (this.#element?.isConnected && !this.#element.contains(clicked)) this.#callback?.();
  };
}
