import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type Updater from './updater.ts';

const AUTOMATIC = ['all', 'recommended'];

/** Updates the desktop application on Windows. The user decides when an update is installed. */
export default class UpdateService extends DuruService {
  @service declare platform: PlatformService;
  @service declare session: SessionService;

  /** Tells whether an update is downloaded and can be installed. */
  @tracked updateAvailable = false;

  protected created() {
    if (this.isAutoUpdateLevelDefined) void this.use((updater) => updater.begin());
  }

  get isAutoUpdateLevelDefined() {
    const level = this.session.read('organisation')?.auto_update_level ?? '';
    return this.platform.platform === 'windows' && AUTOMATIC.includes(level);
  }

  installUpdate = () => this.use((updater) => updater.install());

  /** For testers: downloads an update at once, with a test configuration from the backend. */
  simulateUpdate = () => this.use((updater) => updater.simulate());

  #updater?: Updater;

  private async use(order: (updater: Updater) => Promise<void>) {
    try {
      const { default: Updater } = await import('./updater.ts');
      await order((this.#updater ??= new Updater(this)));
    } catch (error) {
      this.logger.warn('the updater could not be loaded', { error });
    }
  }
}
