import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type CacheService from '../cache/index.ts';
import type DeviceAlertsService from '../device-alerts/index.ts';
import type { SessionData } from '../session/data.ts';
import type SessionService from '../session/index.ts';
import type StorageService from '../storage/index.ts';

/**
 * Takes over stored settings and a stored session that came only after the start: another tab has shown the client
 * until now, or the device was too busy to read them.
 */
export default class StoredStateService extends DuruService {
  @service declare cache: CacheService;
  @service declare deviceAlerts: DeviceAlertsService;
  @service declare router: RouterService;
  @service declare session: SessionService;
  @service declare storage: StorageService;

  /** Takes over the settings and the sign-in of the tab that has shown the client until now. */
  async takeOver() {
    await Promise.all([this.storage.reload(), this.session.reload()]);
    this.deviceAlerts.resume();
    await this.#show();
  }

  /** Takes over the stored settings, when the device was too busy to read them at the start. */
  async adoptSettings() {
    const { platform } = this.storage;
    const { backend } = platform;
    await this.storage.adoptLate(this.session.hasSignedIn);
    if (platform.backend === backend) return;
    // The user has chosen a school of the other backend.
    this.session.write('organisation', undefined);
    await this.#show();
  }

  /** Takes over the stored sign-in, when the device was too busy to read it at the start. */
  async adoptSession(stored: Partial<SessionData>) {
    if (await this.session.adoptLate(stored)) await this.#show();
  }

  async #show() {
    this.cache.restoreFromStorage();
    // Somebody else may be signed in now, or nobody any more, so the routes must check again who may see them.
    if (this.router.currentRouteName) await Promise.resolve(this.router.refresh()).catch(() => {});
  }
}
