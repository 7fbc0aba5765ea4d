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
    this.#element = element;
    this.#callback = callback;
    this.click.registerGlobalClickHandler(this.handleGlobalClick);
  }

  handleGlobalClick = (clicked: Element) => {
    if (this.#element?.isConnected && !this.#element.contains(clicked)) this.#callback?.();
  };
}
