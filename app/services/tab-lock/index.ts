import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { runsInTab } from '../platform/host/index.ts';

const NAME = 'duru_app';

/** Two tabs would overwrite each other's settings and sign-in, so only the tab with the lock starts the client. */
export default class TabLockService extends DuruService {
  held = false;

  /** Is true while the start of this tab waits for another one. */
  @tracked isWaiting = false;
  /** Is true if this tab has waited, and somebody else or nobody is signed in since then. */
  hasOtherParty = false;
  hasWaited = false;

  #attempt?: Promise<boolean>;
  #ready = Promise.withResolvers<void>();
  #released = Promise.withResolvers<void>();

  constructor(owner: Owner) {
    super(owner);
    registerDestructor(this, () => this.#released.resolve());
  }

  /** Resolves when this tab may work for the signed-in user. */
  get ready() {
    void this.acquire();
    return this.#ready.promise;
  }

  /** Tells whether this tab may show the client. All callers share one attempt. */
  acquire(): Promise<boolean> {
    if (this.held) return Promise.resolve(true);
    return (this.#attempt ??= this.#request({ ifAvailable: true }).then((granted) => {
      if (granted) this.#ready.resolve();
      else this.logger.warn("couldn't acquire lock");
      return granted;
    }));
  }

  /** Waits until the other tab is closed, and for `takeOver`, which reads what that one has stored. */
  async wait(takeOver: () => Promise<unknown>) {
    this.isWaiting = true;
    await this.#request({});
    await takeOver();
    this.isWaiting = false;
    this.hasWaited = true;
    this.#ready.resolve();
  }

  async #request(options: LockOptions) {
    this.held = await new Promise<boolean>((resolve) => {
      // Browsers offer no locks to pages over plain HTTP, and the phone and desktop applications have no tabs. There,
      // this page may always show the client.
      if (!runsInTab() || !isSecureContext) return resolve(true);
      navigator.locks
        .request(NAME, options, (lock) => {
          resolve(lock !== null);
          return lock && this.#released.promise;
        })
        .catch((error: unknown) => {
          this.logger.warn('lock request failed', { error });
          resolve(true);
        });
    });
    if (this.held) this.logger.info('acquired lock');
    return this.held;
  }
}
