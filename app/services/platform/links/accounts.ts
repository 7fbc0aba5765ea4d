import { associateDestroyableChild } from '@ember/destroyable';
import { task } from 'ember-concurrency';
import { AuthType } from '../../../lib/enums/index.ts';
import type Steps from './steps.ts';

const CLEVER_FLOW = '2';

/** Follows links that choose an organisation, sign a user in, or open a screen that needs a signed-in user. */
export default class AccountLinks {
  constructor(private readonly steps: Steps) {
    associateDestroyableChild(steps.platform, this);
  }

  private get platform() {
    return this.steps.platform;
  }

  selectOrg = task({ restartable: true }, async (subdomain: string) => {
    const { cloud, logger, router, session } = this.platform;
    await this.steps.waitForAuthenticatedSession.perform(true);
    const organisation = await cloud.lookupOrgCode(subdomain);
    if (!organisation) {
      logger.info('select org: org not found');
      this.steps.warn('service_platform.org_error_notification');
      return;
    }
    if (String(organisation.id) === String(session.read('organisation')?.id)) {
      logger.info('select org: already in org');
    } else {
      if (session.isAuthenticated) {
        logger.info('select org: already logged in');
        await this.steps.leaveOrganisation.perform('select-org', organisation.name ?? '');
      }
      session.write('organisation', organisation);
      this.platform.trigger('organisation_update');
    }
    router.transitionTo('index', { queryParams: { disable_switch_organisation: false } });
  });

  guestCodeLogin = task({ restartable: true }, async (code: string | null) => {
    try {
      if (!code) throw new Error('invalid parameters');
      await this.steps.signIn.perform('authenticator:guest', code, 'Guest User');
    } catch (error) {
      this.steps.warn('service_platform.invalid_link_error_notification');
      throw error;
    }
  });

  idpLogin = task(
    { restartable: true },
    async (auth_type: string | null, code: string | null, scope: string | null) => {
      if (!auth_type || !code) throw new Error('invalid parameters');
      if (!Object.values<string>(AuthType).includes(auth_type)) {
        this.steps.warn('service_platform.update_app_invalid_link_error_notification');
        return;
      }
      const flow = auth_type === 'clever' ? { clever_flow_version: CLEVER_FLOW } : {};
      const data = { auth_type, code, idp_login: true, scope, ...flow };
      await this.steps.signIn.perform('authenticator:devise', data);
    },
  );

  goToPairing = task({ restartable: true }, async () => {
    await this.steps.waitForSignIn.perform('service_platform.pairing_not_logged_in_error_notification');
    this.platform.router.transitionTo('pairing');
  });

  goToVideoAnnouncements = task({ restartable: true }, async () => {
    const { features, hasBroadcast, router } = this.platform;
    if (!hasBroadcast) {
      this.steps.warn('service_platform.video_announcements_not_supported_error_notification');
      return;
    }
    await this.steps.waitForSignIn.perform('service_platform.video_announcements_not_logged_in_error_notification');
    if (features.hasVideoAnnouncements) router.transitionTo('home.announcements', { queryParams: { tab: 'video' } });
    else this.steps.warn('service_platform.video_announcements_no_access_error_notification');
  });

  goToDeleteAccount = task({ restartable: true }, async () => {
    const { currentUser, router } = this.platform;
    await this.steps.waitForSignIn.perform('service_platform.delete_account_not_logged_in_error_notification');
    if (currentUser.isGuest) this.steps.warn('service_platform.delete_account_guest_not_allowed_error_notification');
    else router.transitionTo('delete-account');
  });
}
