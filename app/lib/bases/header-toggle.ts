import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { schedule } from '@ember/runloop';
import DuruComponent from './duru-component.ts';

/**
 * The methods of the header service that hide or disable a part of the application's frame, each with the method that
 * ends this.
 */
const PAIRS = {
  hideHeader: 'unhideHeader',
  hideWindowControls: 'unhideWindowControls',
  preventEscape: 'allowEscape',
  disableHeader: 'enableHeader',
} as const;

/**
 * Creates a component without markup. While it is rendered, it hides or disables a part of the application's frame.
 */
export function headerToggle(take: keyof typeof PAIRS) {
  return class HeaderToggle extends DuruComponent {
    constructor(owner: Owner, args: object) {
      super(owner, args);
      const { header } = this;
      // The call that hides or disables a part of the frame waits for the end of a render, and so does the call that
      // undoes this. So they always run in this order, even if this component is removed at once.
      schedule('afterRender', header[take]);
      registerDestructor(this, () => void schedule('afterRender', header[PAIRS[take]]));
    }
  };
}
