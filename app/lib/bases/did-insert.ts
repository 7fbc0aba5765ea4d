import { capabilities, setModifierManager } from '@ember/modifier';
import type { ModifierLike } from '@glint/template';

type Inserted = (element: never, positional: never, named: never) => unknown;

interface Signature {
  Element: Element;
  Args: { Positional: [callback: Inserted, ...rest: unknown[]]; Named: Record<string, unknown> };
}

class DidInsert {}

const manager = {
  // The callback runs only once, so the framework needn't track what it reads.
  capabilities: capabilities('3.22', { disableAutoTracking: true }),
  createModifier: () => ({}),
  installModifier(
    _state: unknown,
    element: Element,
    {
      positional: [callback, ...rest],
      named,
    }: { positional: [(...args: unknown[]) => unknown, ...unknown[]]; named: object },
  ) {
    callback(element, rest, named);
  },
  updateModifier() {},
  destroyModifier() {},
};

/** Calls a function once, when the element stands in the page: `<canvas {{this.didInsert this.draw}}>`. */
const didInsert = setModifierManager(() => manager, DidInsert) as unknown as ModifierLike<Signature>;

export default didInsert;
