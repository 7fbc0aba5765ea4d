import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import Logger from '../../lib/logger/index.ts';
import type CloudService from '../cloud/index.ts';
import type IntlService from '../intl/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type UpdateService from '../update/index.ts';

interface VersionAnswer {
  update_available: boolean;
  outdated_level?: string | null;
  update_url?: string | null;
  message?: string | null;
}

/** The levels of an outdated version, and the icon of the notice for each. The level "lockout" has a screen instead. */
const ICONS = new Map([
  ['optional', 'information'],
  ['recommended', 'information'],
  ['unsupported', 'warning-circle'],
]);

/** Asks the backend whether this version of an application is outdated. In a plain browser, the client doesn't ask. */
export default class VersionCheckService extends DuruService {
  @service declare cloud: CloudService;
  @service declare intl: IntlService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare update: UpdateService;

  @tracked updateAvailable = false;
  @tracked updateUrl = '';
  @tracked outdatedLevel: string | null = null;
  @tracked message = '';
  @tracked hasNotified = false;

  get lockout() {
    return this.outdatedLevel === 'lockout';
  }

  /** Never fails. Without an answer, the client goes on with this version. */
  async check() {
    this.logger.info('checking');
    if (this.platform.wrapper === 'browser') return;
    try {
      const answer = await this.cloud.versionCheck();
      await this.intl.ready; // otherwise a quick answer at the start shows a button without its text
      Logger.addContext('versionCheck', answer);
      this.processCheck(answer);
    } catch (error) {
      this.logger.warn("couldn't check for updates", { error });
    }
  }

  processCheck({ message, outdated_level, update_available, update_url }: VersionAnswer) {
    const answer = {
      message: message ?? '',
      outdatedLevel: outdated_level ?? null,
      updateAvailable: update_available,
      updateUrl: update_url ?? '',
    };
    const isKnown = (Object.keys(answer) as (keyof typeof answer)[]).every((key) => this[key] === answer[key]);
    if (!isKnown) this.hasNotified = false;
    Object.assign(this, answer);
    if (this.lockout) this.goToUpdate();
    else if (this.updateAvailable && !this.hasNotified) this.notify();
  }

  goToUpdate = () => {
    this.router.transitionTo('update');
  };

  private notify() {
    const icon = ICONS.get(this.outdatedLevel ?? '');
    if (!icon) throw new Error(`unknown outdated level: ${this.outdatedLevel}`);
    const button = this.update.isAutoUpdateLevelDefined
      ? { text: this.intl.t('settings_dialog_desktop.install_update_button'), onClick: this.update.installUpdate }
      : { text: this.intl.t('settings_dialog_desktop.update_button'), onClick: this.goToUpdate };
    // The answer often comes during the start. The notice must stay when the first screen opens.
    this.notifications.show(icon, this.message, [button], { duration: null, persistAfterTransition: true });
    this.hasNotified = true;
  }
}
