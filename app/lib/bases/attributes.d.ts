import type { AttrValue } from '@glint/template';

declare global {
  interface GlobalAriaAttributes {
    /** Browsers support this attribute, but the list of the type checker lacks it. */
    'aria-description': AttrValue;
  }
}
