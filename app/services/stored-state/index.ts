import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type CacheService from '../cache/index.ts';
import type DeviceAlertsService from '../device-alerts/index.ts';
import type SessionService from '../session/index.ts';
import type StorageService from '../storage/index.ts';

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
    this.cache.restoreFromStorage();
    // Somebody else may be signed in now, or nobody any more, so the routes must check again who may see them.
    if (this.router.currentRouteName) await Promise.resolve(this.router.refresh()).catch(() => {});
  }
}
