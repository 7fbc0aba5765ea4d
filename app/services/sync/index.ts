import { cancel, later, type Timer } from '@ember/runloop';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import type { Socket } from 'socket.io-client';
import config from '../../config/index.ts';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { sleep } from '../../lib/util/sleep.ts';
import type CurrentUserService from '../current-user/index.ts';
import type NetworkService from '../network/index.ts';
import type PlatformService from '../platform/index.ts';
import type StorageService from '../storage/index.ts';
import { emergencyP, SYNC_EVENTS, type SyncEvents } from './messages.ts';

const PATH = '/sync/client/v1/live';
const TIMEOUT_MS = 15_000;
const RECONNECT_AFTER_MS = 5000;
/**
 * After a failure of the backend, all clients of a school reconnect in the same second. So they spread their requests for
 * what they have missed. The emergencies come first, because they protect people.
 */
const SPREAD_MS = 45_000;
const SPREAD_OF_EMERGENCIES_MS = 5000;
const REFUSED = new Set(['authentication_failed', 'authentication_error']);

/** Keeps the connection over which the backend reports changes. If it fails, it is opened again until it works. */
export default class SyncService extends createTypedEvented<SyncEvents>() {
  @service declare currentUser: CurrentUserService;
  @service declare network: NetworkService;
  @service declare platform: PlatformService;
  @service declare storage: StorageService;

  @tracked connected = false;

  syncSocket: Socket | null = null;
  reconnectTimeout: Timer | null = null;

  /**
   * True when the client may have missed changes that the backend has reported. After the next connect, it then loads
   * everything again.
   */
  #missesChanges = false;
  /** What the client announces soon, because it may have changed while the connection was down. */
  #late = new Set<string>();
  /** The transports in the order in which the next attempt to connect uses them. */
  #transports = ['websocket', 'polling'];
  /** The running attempt to connect. All calls of `openSocketIo` wait for the same attempt. */
  #attempt: PromiseWithResolvers<void> | null = null;

  protected created() {
    this.network.on('network_change', this.handleNetworkChange);
  }

  willDestroy() {
    super.willDestroy();
    this.disconnect();
  }

  /** Resolves when the attempt to connect is over, even if it has failed. */
  async openSocketIo(): Promise<void> {
    const { canUseDeviceAlerts, clientId, id } = this.currentUser;
    if (!canUseDeviceAlerts) return;
    if (this.syncSocket?.connected) {
      this.connected = true;
      return;
    }
    if (!clientId || !id) {
      this.logger.error('client id, user or guest not found', { clientId, id });
      this.scheduleReconnection();
      return;
    }
    if (!this.#attempt) {
      this.disconnect();
      this.logger.info('connecting to sync service', { appVersion: config.appVersion, clientId, id });
      this.#attempt = Promise.withResolvers();
      void this.connect(clientId, this.#attempt);
    }
    await this.#attempt.promise;
  }

  disconnect() {
    this.connected = false;
    this.logger.info('manual disconnection from sync service');
    this.cancelReconnection();
    this.endAttempt();
    // Remove the event handlers before closing the connection: otherwise they would take it for a lost one, and open a
    // new one.
    this.syncSocket?.off();
    this.syncSocket?.disconnect();
    this.syncSocket = null;
  }

  handlePayload(raw: unknown) {
    if (!isPlainRecord(raw)) return this.logger.error('unrecognised sync message', { raw });
    const { type, payload } = raw;
    if (type === 'emergencies') return this.handleEmergency(payload);
    const event = SYNC_EVENTS.get(type as never);
    if (event) this.trigger(event);
    else this.logger.error('unrecognised sync message type', { payload: raw, type });
  }

  private endAttempt() {
    this.#attempt?.resolve();
    this.#attempt = null;
  }

  private async connect(clientId: string, attempt: PromiseWithResolvers<void>) {
    try {
      const { io } = await import('socket.io-client');
      // Stop if `disconnect` has run while the library was loading.
      if (attempt !== this.#attempt) return;
      const authToken = this.storage.read('cached_client_auth_token');
      const socket = io(this.platform.backendSync, {
        path: PATH,
        auth: { appVersion: config.appVersion, authToken, clientId },
        reconnection: false,
        timeout: TIMEOUT_MS,
        transports: this.#transports,
        forceNew: true,
      });
      this.syncSocket = socket;
      socket.on('connect', this.handleConnect);
      socket.on('sync', this.handleSync);
      socket.on('disconnect', (reason) => this.handleLoss('disconnected', { reason }));
      socket.on('error', (error) =>
        this.handleLoss('socket error from client sync service', { error: error as unknown }),
      );
      socket.on('connect_error', this.handleConnectError);
      socket.on('refresh_token', () => void this.renewToken());
    } catch (error) {
      this.logger.error('error opening socketio connection', { error });
      this.endAttempt();
      this.scheduleReconnection();
    }
  }

  private handleConnect = () => {
    this.endAttempt();
    this.cancelReconnection();
    this.connected = true;
    this.logger.info('sync service connection successful');
    if (this.#missesChanges) this.catchUp();
    else this.network.notifyConnectionChange();
  };

  private catchUp() {
    this.#missesChanges = false;
    for (const event of SYNC_EVENTS.values()) void this.announceLater(event, () => this.trigger(event));
    void this.announceLater('connection', () => this.network.notifyConnectionChange());
  }

  private async announceLater(what: string, announce: () => void) {
    if (this.#late.has(what)) return;
    this.#late.add(what);
    await sleep(Math.random() * (what === 'sync_active_emergencies' ? SPREAD_OF_EMERGENCIES_MS : SPREAD_MS));
    this.#late.delete(what);
    // If the connection is down again, the next one begins with this.
    if (this.connected) announce();
  }

  private handleSync = (payload: unknown, acknowledge?: () => void) => {
    acknowledge?.();
    this.handlePayload(payload);
  };

  private handleLoss(message: string, data: object) {
    this.logger.error(message, data);
    this.disconnect();
    this.scheduleReconnection();
  }

  private handleConnectError = (error: Error) => {
    this.endAttempt();
    if (REFUSED.has(error.message)) {
      this.logger.info('attempting token refresh after auth error');
      void this.renewToken();
    } else {
      this.logger.error('socket connection error to sync service', { error });
      // Some filters and proxies refuse WebSockets, and the library itself never tries the second transport.
      this.#transports = [...this.#transports].reverse();
      this.scheduleReconnection();
    }
  };

  /** Registers this client again, because that stores a new token, and then opens the next connection. */
  private async renewToken() {
    const socket = this.syncSocket;
    try {
      await this.currentUser.updateClientCache();
    } catch (error) {
      this.logger.error('failed to refresh client auth token', { error });
    }
    // Don't reconnect if the client has disconnected in the meantime, for example because the user has signed out.
    if (socket === this.syncSocket) this.scheduleReconnection();
  }

  private scheduleReconnection() {
    // After a mere renewal of the client's token, the connection to the backend can still be open. Then no changes are
    // missed.
    if (!this.syncSocket?.connected) {
      this.connected = false;
      this.#missesChanges = true;
    }
    this.logger.info('scheduling a sync service reconnection');
    this.reconnectTimeout ??= later(() => {
      this.reconnectTimeout = null;
      if (!this.syncSocket?.connected) void this.openSocketIo();
    }, RECONNECT_AFTER_MS);
  }

  private cancelReconnection() {
    if (this.reconnectTimeout) cancel(this.reconnectTimeout);
    this.reconnectTimeout = null;
  }

  private handleEmergency(payload: unknown) {
    const result = emergencyP(payload);
    if (!result.success) {
      return this.logger.error('failed to validate emergency', { error: result.error.display(), payload });
    }
    this.logger.info('trigger emergency', result.value);
    this.trigger('sync_emergency', result.value);
  }

  handleNetworkChange = (change: string) => {
    if (change === 'offline') {
      this.logger.info('detected network disconnection');
      this.connected = false;
    } else if (change === 'online' && this.syncSocket?.connected) {
      this.connected = true;
    }
  };
}
