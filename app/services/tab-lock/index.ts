import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import { runsInTab } from '../platform/host/index.ts';
import type StoredStateService from '../stored-state/index.ts';

const NAME = 'duru_app';

/**
 * Two tabs would overwrite each other's settings and sign-in, so only the tab with the lock shows the client.
 *
 * - `acquire({ wait: false })` tells whether this tab may show the client. All callers share one attempt.
 * - `acquire({ wait: true })` waits until the other tab is closed, and its settings and sign-in have been taken over.
 * - The work for the signed-in user, such as the registration of this device, waits for `ready`.
 */
export default class TabLockService extends DuruService {
  @service declare storedState: StoredStateService;

  held = false;

  #attempt?: Promise<boolean>;
  #queue?: Promise<boolean>;
  #ready = Promise.withResolvers<void>();
  #released = Promise.withResolvers<void>();

  constructor(owner: Owner) {
    super(owner);
    registerDestructor(this, () => this.#released.resolve());
  }

  get ready() {
    void this.acquire({ wait: false });
    return this.#ready.promise;
  }

  acquire({ wait }: { wait: boolean }): Promise<boolean> {
    if (this.held) return Promise.resolve(true);
    if (wait) return (this.#queue ??= this.#takeOver());
    return (this.#attempt ??= this.#request({ ifAvailable: true }).then((granted) => {
      if (granted) this.#ready.resolve();
      return granted;
    }));
  }

  async #takeOver() {
    await this.#request({});
    await this.storedState.takeOver();
    this.#ready.resolve();
    return true;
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
    return this.held;
  }
}
