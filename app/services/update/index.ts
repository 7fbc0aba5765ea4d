import type Owner from '@ember/owner';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { loadPart } from '../../lib/util/loadPart.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type Updater from './updater.ts';

const AUTOMATIC = ['all', 'recommended'];

/** Downloads updates of the desktop application on Windows. The user decides when they are installed. */
export default class UpdateService extends DuruService {
  @service declare platform: PlatformService;
  @service declare session: SessionService;

  /** Tells whether an update is downloaded and can be installed. */
  @tracked updateAvailable = false;

  constructor(owner: Owner) {
    super(owner);
    // Start a moment later: the services that this one uses may just be creating it, and aren't complete yet.
    queueMicrotask(() => {
      if (this.isAutoUpdateLevelDefined) void this.use((updater) => updater.begin());
    });
  }

  get isAutoUpdateLevelDefined() {
    const level = this.session.read('organisation')?.auto_update_level ?? '';
    return this.platform.platform === 'windows' && AUTOMATIC.includes(level);
  }

  installUpdate = () => this.use((updater) => updater.install());

  /** Downloads an update at once. For this, the backend gives the updating program a configuration for tests. */
  simulateUpdate = () => this.use((updater) => updater.simulate());

  #updater?: Updater;

  private async use(order: (updater: Updater) => Promise<void>) {
    try {
      const { default: Updater } = await loadPart(() => import('./updater.ts'));
      await order((this.#updater ??= new Updater(this)));
    } catch (error) {
      this.logger.warn('the updater could not be loaded', { error });
    }
  }
}
