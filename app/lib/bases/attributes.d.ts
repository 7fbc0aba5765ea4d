import type { AttrValue } from '@glint/template';

declare global {
  interface GlobalAriaAttributes {
    /** Browsers know it already. */
    'aria-description': AttrValue;
  }
}
