import type Owner from '@ember/owner';
import DuruService from '../../lib/bases/duru-service.ts';

type Callback = () => unknown;

/** The back button of a phone. A press calls only the callback that was added last. */
export default class BackButtonService extends DuruService {
  callbacks: Callback[] = [];

  constructor(owner: Owner) {
    super(owner);
    // Only the phone shell raises this event.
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
