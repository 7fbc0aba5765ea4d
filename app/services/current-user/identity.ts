import { cancel, later, type Timer } from '@ember/runloop';
import Logger from '../../lib/logger/index.ts';
import { isRefusedForGood } from '../cloud/failure.ts';
import type CurrentUserService from './index.ts';

const FIRST_RETRY_MS = 60_000;
const LONGEST_RETRY_MS = 3_600_000;
/** The shortest and the longest pause between a successful check of this client's identity and the next check. */
const SOONEST_MS = 60_000;
const LATEST_MS = 24 * 3_600_000;

/**
 * Renews this client's identity before it expires. With the identity, the client proves to boxes which organisation it
 * belongs to.
 */
export default class IdentityCheck {
  #timer?: Timer;
  #backoff = FIRST_RETRY_MS;

  constructor(private user: CurrentUserService) {}

  get isValid() {
    return this.untilExpiry > 0;
  }

  get untilRenewal() {
    return this.until('re_authenticate_at') ?? this.untilExpiry;
  }

  get untilExpiry() {
    return this.until('expires_at') ?? 0;
  }

  async check() {
    const { logger, partyKey, platform, session } = this.user;
    if (!platform.hasOfflineMode || !partyKey) return;
    const isSameParty = this.user.watchParty();
    logger.info('checking identity');
    try {
      await this.renew(isSameParty);
      if (!isSameParty()) return;
      Logger.addContext('identity', session.read('identity'));
      this.#backoff = FIRST_RETRY_MS;
      const delay = Math.min(LATEST_MS, Math.max(SOONEST_MS, Math.min(this.untilRenewal, this.untilExpiry)));
      logger.info('checking identity again later', { delay });
      this.schedule(delay);
    } catch (error) {
      logger.warn('getting identity failed', { error });
      if (!isSameParty()) return;
      if (isRefusedForGood(error)) await this.endSession();
      else this.retry();
    }
  }

  stop() {
    cancel(this.#timer);
    this.#backoff = FIRST_RETRY_MS;
  }

  /** Signs the user out, and shows a notice with the reason, because the user hasn't asked for this. */
  async endSession() {
    const { intl, notifications, platform, session } = this.user;
    void session.invalidate();
    // Without a user, this device gets no alarms. Nobody would notice that while the window is closed.
    if (platform.closed) platform.show();
    // The notice that the session has expired needs the client's texts. They may still be loading.
    await intl.ready.catch(() => {});
    const words = intl.t('service_current_user.expired_session_error_notification');
    notifications.showWarning(words, [], { persistAfterTransition: true });
  }

  private async renew(isSameParty: () => boolean) {
    const { cloud, crypto, session } = this.user;
    const keyPair = await crypto.freshKeyPair();
    if (!isSameParty() || (keyPair?.hasIdentity && this.isValid && this.untilRenewal > 0)) return;
    if (!keyPair) throw new Error('no key pair');
    const identity = await cloud.getIdentity(await crypto.exportPublicPem(keyPair));
    if (!isSameParty()) return;
    // Until now, the client could still use the old key pair and its identity.
    await crypto.adopt(keyPair, identity);
    if (!isSameParty()) return;
    if (String(identity.organisation_id) !== session.read('organisation')?.id) void this.user.reloadOrganisation();
  }

  private retry() {
    this.user.logger.info('retrying identity later', { backoff: this.#backoff });
    this.schedule(this.#backoff);
    this.#backoff = Math.min(LONGEST_RETRY_MS, this.#backoff * 2);
  }

  private schedule(delay: number) {
    cancel(this.#timer);
    this.#timer = later(() => void this.check(), delay);
  }

  private until(moment: 'expires_at' | 're_authenticate_at') {
    const time = Date.parse(String(this.user.session.read('identity')?.[moment]));
    return isNaN(time) ? undefined : time - Date.now();
  }
}
