import type { AttrValue } from '@glint/template';

declare global {
  interface GlobalAriaAttributes {
    /** Browsers support this attribute, but the type checker doesn't know it. */
    'aria-description': AttrValue;
  }
}
