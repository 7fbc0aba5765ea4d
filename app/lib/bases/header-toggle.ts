import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { schedule } from '@ember/runloop';
import DuruComponent from './duru-component.ts';

/** What can be taken away from the application's frame, and how it is given back. */
const PAIRS = {
  hideHeader: 'unhideHeader',
  hideWindowControls: 'unhideWindowControls',
  preventEscape: 'allowEscape',
  disableHeader: 'enableHeader',
} as const;

/** A component without markup: while it is on the screen, a piece of the frame is away. */
export function headerToggle(take: keyof typeof PAIRS) {
  return class HeaderToggle extends DuruComponent {
    constructor(owner: Owner, args: object) {
      super(owner, args);
      const { header } = this;
      // Both wait in the same queue, never in the middle of a render, so that they always meet in their order.
      schedule('afterRender', header[take]);
      registerDestructor(this, () => void schedule('afterRender', header[PAIRS[take]]));
    }
  };
}
