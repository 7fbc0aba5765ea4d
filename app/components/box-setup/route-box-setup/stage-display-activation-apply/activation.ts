import { tracked } from '@glimmer/tracking';
import type { DisplayActivationLocation } from '../../../../services/cloud/operations/box-setup.ts';

/** What has become of a display that the backend was told about. It outlives the page that shows it. */
export default class Activation {
  @tracked state: 'activating' | 'done' | 'timedOut' | 'submitError' = 'activating';
  /** What the backend says about a refusal. */
  @tracked error: string | null = null;

  constructor(readonly location: DisplayActivationLocation | null) {}
}
