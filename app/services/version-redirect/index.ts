import { service } from '@ember/service';
import config from '../../config/index.ts';
import DuruService from '../../lib/bases/duru-service.ts';
import { onFileGone } from '../../lib/util/bringPart.ts';
import type BusyService from '../busy/index.ts';
import type DialogService from '../dialog/index.ts';
import type IntlService from '../intl/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type { UserData } from '../session/data.ts';

/**
 * The key under which the browser stores the version that the backend has chosen for the user. At each load, the page's
 * boot script reads it before the client, and opens that version if the server has it.
 */
const CLIENT_VERSION_STORAGE_KEY = 'duru:client_version';

/** Tells whether this is the name of another version than the one that runs. Versions lie in folders of the server. */
export function isOtherVersion(version: string | null, pathname: string) {
  if (!version || !/^[\w.+-]+$/.test(version) || !/[a-z\d]/i.test(version)) return false;
  return version !== config.appVersion && !pathname.startsWith(`/${version}/`);
}

/** Only web pages can change their version. */
export default class VersionRedirectService extends DuruService {
  @service declare busy: BusyService;
  @service declare dialog: DialogService;
  @service declare intl: IntlService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;

  /** Offers a restart when the server no longer has a file of this build. Is called once, while the client starts. */
  listen() {
    if (this.mayChange) onFileGone(this.offerRestart);
  }

  private get mayChange() {
    return config.environment !== 'test' && this.platform.wrapper === 'browser';
  }

  get desiredVersion() {
    try {
      return localStorage.getItem(CLIENT_VERSION_STORAGE_KEY)?.trim() || null;
    } catch (error) {
      this.logger.warn('failed to read desired client version', { error });
      return null;
    }
  }

  setDesiredVersion(version: string | null | undefined) {
    const wanted = version?.trim();
    try {
      if (wanted) localStorage.setItem(CLIENT_VERSION_STORAGE_KEY, wanted);
      else localStorage.removeItem(CLIENT_VERSION_STORAGE_KEY);
    } catch (error) {
      this.logger.warn('failed to persist desired client version', { error, version });
    }
  }

  /**
   * Stores the version that the backend has chosen for the user. A null removes the choice, and a missing field changes
   * nothing. The next load of the page opens this version.
   */
  setDesiredVersionFromUser({ client_pwa_version }: UserData) {
    if (client_pwa_version !== undefined) this.setDesiredVersion(client_pwa_version);
  }

  /** Right after a sign-in, loads the page again if the backend has chosen another version for this user. */
  redirectIfNeeded() {
    const { desiredVersion: pin } = this;
    if (!this.mayChange || !isOtherVersion(pin, location.pathname)) return;
    this.logger.info('redirecting to pinned client version', { pin });
    location.replace('/');
  }

  private offerRestart = () => {
    const button = { onClick: this.restart, text: this.intl.t('restart_modal.restart_button') };
    const text = this.intl.t('service_version_redirect.newer_build_notification');
    this.notifications.show('information', text, [button], { duration: null, persistAfterTransition: true });
  };

  private restart = () => {
    const reload = () => {
      // The user has already said yes, so the browser needn't ask again.
      window.removeEventListener('beforeunload', this.busy.askBeforeLeaving);
      return Promise.resolve(location.reload());
    };
    if (!this.busy.with()) return reload();
    return this.dialog.confirm(reload, () => Promise.resolve(), {
      body: this.intl.t('service_version_redirect.restart_question'),
      confirmLabel: this.intl.t('restart_modal.restart_button'),
    });
  };
}
