import { next } from '@ember/runloop';
import { service } from '@ember/service';
import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { keyOf } from '../../lib/util/keyOf.ts';
import type PlatformService from '../platform/index.ts';

type Handler = () => unknown;
type Modifier = 'Alt' | 'Control' | 'Meta' | 'Shift';

interface Entry {
  handler: Handler;
  modifiers: Modifier[];
}

/**
 * The shortcuts, by their `keyOf`. A press runs all shortcuts of this key whose modifier keys are held down, and
 * the newest shortcut runs first.
 */
type Shortcuts = ReadonlyMap<string, readonly Entry[]>;

const TYPING = new Set(['input', 'textarea']);

const sanitised = (modifiers: unknown): Modifier[] =>
  Array.isArray(modifiers) ? [...new Set(modifiers as Modifier[])].sort() : [];

const same = (some: Modifier[], others: Modifier[]) => some.join() === others.join();

/**
 * Handles the keyboard shortcuts that components register. `pushShortcutState` begins a new table of shortcuts, and
 * only the newest table is in use.
 */
export default class KeyboardService extends DuruService {
  @service declare platform: PlatformService;

  @tracked shortcutStates: Shortcuts[] = [new Map()];

  /**
   * The tables of shortcuts, up to date as soon as a component has registered or removed a shortcut. `handleKeydown`
   * reads `shortcutStates`, which gets the same tables a moment later.
   */
  #latest = this.shortcutStates;

  constructor(owner: Owner) {
    super(owner);
    document.addEventListener('keydown', this.handleKeydown);
  }

  willDestroy() {
    super.willDestroy();
    document.removeEventListener('keydown', this.handleKeydown);
  }

  get defaultModifiers(): Modifier[] {
    return [this.platform.commandKey];
  }

  registerShortcut(key: string, handler: Handler, modifiers?: Modifier[]) {
    if (typeof key !== 'string') throw new Error('Invalid key value');
    if (typeof handler !== 'function') throw new Error('Invalid handler value');
    const entry = { handler, modifiers: sanitised(modifiers) };
    return this.change(key, (entries) => [entry, ...entries]);
  }

  unregisterShortcut(key: string, handler: Handler, modifiers?: Modifier[]) {
    const wanted = sanitised(modifiers);
    return this.change(key, (entries) =>
      entries.filter((entry) => entry.handler !== handler || !same(entry.modifiers, wanted)),
    );
  }

  pushShortcutState(copy = false) {
    const [active] = this.#latest;
    return this.setShortcutStates([new Map(copy ? active : []), ...this.#latest]);
  }

  popShortcutState() {
    const rest = this.#latest.slice(1);
    return this.setShortcutStates(rest.length > 0 ? rest : [new Map()]);
  }

  private change(key: string, edit: (entries: readonly Entry[]) => Entry[]) {
    const [active, ...rest] = this.#latest;
    const table = new Map(active);
    table.set(key, edit(table.get(key) ?? []));
    return this.setShortcutStates([table, ...rest]);
  }

  private setShortcutStates(states: Shortcuts[]) {
    this.#latest = states;
    next(this, () => {
      if (!this.isDestroying) this.shortcutStates = this.#latest;
    });
    return this;
  }

  handleKeydown = (event: KeyboardEvent) => {
    const { target } = event;
    if (target instanceof Element && TYPING.has(target.localName)) return;
    for (const { handler, modifiers } of this.shortcutStates[0]?.get(keyOf(event)) ?? []) {
      if (!modifiers.every((modifier) => event.getModifierState(modifier))) continue;
      handler();
      event.preventDefault();
    }
  };
}
