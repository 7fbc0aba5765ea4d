import type Owner from '@ember/owner';
import DuruService from '../../lib/bases/duru-service.ts';

type Callback = () => unknown;

/** A phone's own back button: only who registered last answers it. */
export default class BackButtonService extends DuruService {
  callbacks: Callback[] = [];

  constructor(owner: Owner) {
    super(owner);
    // The phone shell tells of its button through an event of the document; no other shell raises it.
    document.addEventListener('backButton', this.handleBackButton);
  }

  willDestroy() {
    super.willDestroy();
    document.removeEventListener('backButton', this.handleBackButton);
  }

  addCallback(callback: Callback) {
    this.callbacks = [...this.callbacks, callback];
  }

  removeCallback(callback: Callback) {
    this.callbacks = this.callbacks.filter((other) => other !== callback);
  }

  handleBackButton = () => {
    this.logger.info('native back button pressed');
    this.callbacks.at(-1)?.();
  };
}
