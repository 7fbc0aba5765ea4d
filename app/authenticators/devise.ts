import { service } from '@ember/service';
import BaseAuthenticator from 'ember-simple-auth/authenticators/base';
import { isClientLocale } from '../lib/enums/index.ts';
import Logger from '../lib/logger/index.ts';
import type CloudService from '../services/cloud/index.ts';
import { mayBeAcceptedLater } from '../services/cloud/failure.ts';
import type { Data } from '../services/cloud/request.ts';
import type PlatformService from '../services/platform/index.ts';
import { checkAtStart } from '../services/session/check.ts';
import type { Authenticated } from '../services/session/data.ts';
import type StorageService from '../services/storage/index.ts';
import type VersionRedirectService from '../services/version-redirect/index.ts';

interface KnownUser {
  email: string;
  token: string;
}

const isKnownUser = (data: Data | KnownUser): data is KnownUser => typeof (data as KnownUser).token === 'string';

/** Signs users in, and keeps them signed in over restarts. */
export default class DeviseAuthenticator extends BaseAuthenticator {
  static id = 'devise';

  @service declare cloud: CloudService;
  @service declare platform: PlatformService;
  @service declare storage: StorageService;
  @service declare versionRedirect: VersionRedirectService;

  logger = Logger.create(this);

  /**
   * Asks the backend to sign a user in with a password, with the answer of an identity provider, or with the user's
   * token. Rejects with the backend's reply when the user must first choose a school of their district.
   */
  async ask(data: Data | KnownUser) {
    if (isKnownUser(data)) return this.cloud.verifyUser(data.email, data.token);
    const reply = await this.cloud.signInUser(data);
    // eslint-disable-next-line @typescript-eslint/only-throw-error
    if ('search_clever_district_id' in reply) throw reply;
    return reply;
  }

  override async authenticate({ user }: Awaited<ReturnType<typeof this.ask>>): Promise<Authenticated> {
    const { locale_preference, session_params, ...kept } = user;
    if (session_params) this.logger.info('user sessionParams received');
    void this.storage.write('sessionParams', session_params ?? undefined);
    if (locale_preference) await this.applyLocale(locale_preference.toLowerCase());
    this.versionRedirect.setDesiredVersionFromUser(user);
    return { user: { ...kept, locale_preference } };
  }

  /**
   * Never rejects. If the backend doesn't confirm the user, this returns the stored data. They are marked as `offline`,
   * unless the backend has answered with an error that may pass, such as an overload.
   */
  override async restore(stored: Authenticated): Promise<Authenticated> {
    try {
      const { email = '', auth_token = '' } = stored.user ?? {};
      const { user } = await checkAtStart(this.cloud.verifyUser(email, auth_token));
      this.logger.info('user restored');
      return { user };
    } catch (error) {
      this.logger.warn('user restore failed', { error });
      return { ...stored, offline: !mayBeAcceptedLater(error) };
    }
  }

  override invalidate() {
    return Promise.resolve();
  }

  private async applyLocale(locale: string) {
    try {
      isClientLocale(locale);
      await this.storage.write('locale', locale);
      this.platform.setConfig('locale_preference', locale);
    } catch {
      this.logger.warn('attempted to set unsupported locale_preference', { locale });
    }
    this.platform.refreshLocale();
  }
}
