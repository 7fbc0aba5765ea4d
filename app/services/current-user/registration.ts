import { cancel, later, type Timer } from '@ember/runloop';
import type CurrentUserService from './index.ts';

const REFRESH_EVERY_MS = 12 * 3_600_000;
const ADDRESS_EVERY_MS = 15 * 60_000;

/**
 * Registers this client with the backend, and repeats this regularly, so that the backend knows the client's address,
 * version and system.
 */
export default class Registration {
  #refresh?: Timer;
  #addressCheck?: Timer;
  #lastAddress?: string;
  #networkRefresh: Promise<void> | null = null;

  constructor(private user: CurrentUserService) {}

  async update() {
    const { cloud, storage } = this.user;
    const isSameParty = this.user.watchParty();
    const { client } = await cloud.updateClient();
    // Drop the answer if the user has changed or signed out meanwhile, because it belongs to the earlier user.
    if (!isSameParty()) throw new Error('somebody else is signed in now');
    const isFirst = !this.user.clientId;
    this.user.clientId = client.id;
    void storage.write('cached_client_id', client.id);
    void storage.write('cached_client_auth_token', client.auth_token);
    cancel(this.#refresh);
    this.#refresh = later(() => void this.refresh(), REFRESH_EVERY_MS);
    // Without an id, the sync link couldn't open. If the first attempt to register has failed, nobody else opens it.
    if (isFirst) void this.user.sync.openSocketIo();
    return client;
  }

  /**
   * Registers this client again. Tries until it has an id, because without one, the client can't open the connection over
   * which the backend reports changes.
   */
  refresh = async () => {
    const { logger, network, session } = this.user;
    if (!session.isAuthenticated) return;
    await this.update().catch((error: unknown) => logger.error('client refresh failed', { error }));
    network.retries.report(this.refresh, Boolean(this.user.clientId) || !session.isAuthenticated);
  };

  /**
   * Registers this client with the backend again after a change of the network. Ignores further changes until this has
   * ended. Does nothing in a tab that waits for another one: that one registers this device.
   */
  async refreshAfterNetworkChange(reason: string) {
    const { session, tabLock } = this.user;
    if (!session.isAuthenticated || !tabLock.held) return;
    this.#networkRefresh ??= this.refreshFor(reason);
    await this.#networkRefresh;
    this.#networkRefresh = null;
  }

  startAddressChecks() {
    this.stopAddressChecks();
    this.#addressCheck = later(() => void this.checkAddress(), ADDRESS_EVERY_MS);
  }

  stopAddressChecks() {
    cancel(this.#addressCheck);
  }

  stop() {
    cancel(this.#refresh);
    this.stopAddressChecks();
  }

  private async refreshFor(reason: string) {
    const { logger } = this.user;
    logger.info('network change detected, refreshing client cache', { reason });
    try {
      await this.update();
    } catch (error) {
      logger.warn('failed to refresh client cache after network change', { error, reason });
    }
  }

  private async checkAddress() {
    const { logger, network, session } = this.user;
    if (!session.isAuthenticated) return;
    try {
      const address = await network.getLocalIpAddress();
      if (address !== this.#lastAddress) {
        await this.update();
        this.#lastAddress = address;
      }
    } catch (error) {
      logger.warn('failed to refresh local ip address', { error });
    }
    if (session.isAuthenticated) this.startAddressChecks();
  }
}
