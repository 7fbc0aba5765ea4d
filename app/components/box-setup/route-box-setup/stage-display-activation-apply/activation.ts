import { tracked } from '@glimmer/tracking';
import type { DisplayActivationLocation } from '../../../../services/cloud/operations/box-setup.ts';

/** The state of a display's activation. It outlives the page that shows it. */
export default class Activation {
  @tracked state: 'activating' | 'done' | 'timedOut' | 'submitError' = 'activating';
  /** Whether the backend was asked. The browser's back and forward buttons lead to the same activation again. */
  isSent = false;
  /** The text that tells the user why the backend has refused the activation. */
  @tracked error: string | null = null;

  constructor(readonly location: DisplayActivationLocation | null) {}
}
