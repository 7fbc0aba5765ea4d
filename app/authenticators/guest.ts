import { service } from '@ember/service';
import BaseAuthenticator from 'ember-simple-auth/authenticators/base';
import Logger from '../lib/logger/index.ts';
import type CloudService from '../services/cloud/index.ts';
import { mayBeAcceptedLater } from '../services/cloud/failure.ts';
import { checkAtStart } from '../services/session/check.ts';
import type { Authenticated } from '../services/session/data.ts';
import type SessionService from '../services/session/index.ts';

/** Signs guests in by a code, and keeps them signed in over restarts. */
export default class GuestAuthenticator extends BaseAuthenticator {
  static id = 'guest';

  @service declare cloud: CloudService;
  @service declare session: SessionService;

  logger = Logger.create(this);

  /** Asks the backend whose code this is. The code also tells the organisation. */
  async ask(code: string, name: string) {
    const { guest } = await this.cloud.signInGuest(code);
    if (!guest.organisation_id) throw new Error('the code belongs to no organisation');
    const { organisation } = await this.cloud.getOrganisation(guest.organisation_id);
    return { guest: { ...guest, name }, organisation };
  }

  override authenticate({ guest, organisation }: Awaited<ReturnType<typeof this.ask>>): Promise<Authenticated> {
    this.session.write('organisation', organisation);
    return Promise.resolve({ guest });
  }

  /**
   * Never rejects. If the backend doesn't confirm the guest, this returns the stored data. They are marked as
   * `offline`, unless the backend has answered with an error that may pass, such as an overload.
   */
  override async restore(stored: Authenticated): Promise<Authenticated> {
    try {
      const { code = '', authentication_token = '', name } = stored.guest ?? {};
      const { guest } = await checkAtStart(this.cloud.verifyGuest(code, authentication_token));
      this.logger.info('guest restored');
      return { guest: { ...guest, name } };
    } catch (error) {
      this.logger.warn('guest restore failed', { error });
      return { ...stored, offline: !mayBeAcceptedLater(error) };
    }
  }

  override invalidate() {
    return Promise.resolve();
  }
}
