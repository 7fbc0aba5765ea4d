import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { service } from '@ember/service';
import type RouterService from '@ember/routing/router-service';
import DuruService from '../../lib/bases/duru-service.ts';
import { runsInTab } from '../platform/host/index.ts';
import type CacheService from '../cache/index.ts';
import type { SessionData } from '../session/data.ts';
import type SessionService from '../session/index.ts';
import type StorageService from '../storage/index.ts';

const NAME = 'duru_app';

/**
 * Two tabs would overwrite each other's settings and sign-in, so only the tab with the lock shows the client.
 *
 * - `acquire({ wait: false })` tells whether this tab may show the client. All callers share one attempt.
 * - `acquire({ wait: true })` waits until the other tab is closed, and then takes over its settings and sign-in.
 * - The work for the signed-in user, such as the registration of this device, waits for `ready`.
 */
export default class TabLockService extends DuruService {
  @service declare cache: CacheService;
  @service declare router: RouterService;
  @service declare session: SessionService;
  @service declare storage: StorageService;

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
    await Promise.all([this.storage.reload(), this.session.reload()]);
    await this.#showStored();
    this.#ready.resolve();
    return true;
  }

  /** Takes over the stored settings, when the device was too busy to read them at the start. */
  async adoptLateSettings() {
    const { platform } = this.storage;
    const { backend } = platform;
    await this.storage.adoptLate(this.session.hasSignedIn);
    if (platform.backend === backend) return;
    // The user has chosen a school of the other backend.
    this.session.write('organisation', undefined);
    await this.#showStored();
  }

  /** Takes over the stored sign-in, when the device was too busy to read it at the start. */
  async adoptLateSession(stored: Partial<SessionData>) {
    if (await this.session.adoptLate(stored)) await this.#showStored();
  }

  async #showStored() {
    this.cache.restoreFromStorage();
    // Somebody else may be signed in now, or nobody any more, so the routes must check again who may see them.
    if (this.router.currentRouteName) await Promise.resolve(this.router.refresh()).catch(() => {});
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
