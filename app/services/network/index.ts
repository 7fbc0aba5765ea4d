import { cancel, later, type Timer } from '@ember/runloop';
import type Owner from '@ember/owner';
import { service } from '@ember/service';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import { inTime } from '../../lib/util/inTime.ts';
import type CloudService from '../cloud/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import Retries from './retries.ts';

/**
 * The application must read this device's address within this time. It is short, because the client's registration with
 * the backend waits for the address.
 */
const TIMEOUT_MS = 3000;

type Change = 'online' | 'offline' | 'connection_change';

interface WithConnection {
  connection?: EventTarget;
  mozConnection?: EventTarget;
  webkitConnection?: EventTarget;
}

/** Tells when the network changes, and which address this device has in it. */
export default class NetworkService extends createTypedEvented<{ network_change: [change: Change] }>() {
  @service declare cloud: CloudService;
  @service declare platform: PlatformService;
  @service declare socket: SocketService;

  /**
   * If the network connection changes while the device is offline, the client reacts to this change only when the
   * device has been online again for this long.
   */
  connectionChangeDelayMs = 1000;

  /** Repeats failed requests of the signed-in user. A sign-out ends this. */
  retries = new Retries(this);

  #pendingChange = false;
  #timer: Timer | null = null;
  #connection?: EventTarget;

  constructor(owner: Owner) {
    super(owner);
    const { connection, mozConnection, webkitConnection } = navigator as WithConnection;
    this.#connection = connection ?? mozConnection ?? webkitConnection;
    window.addEventListener('online', this.handleOnline);
    window.addEventListener('offline', this.handleOffline);
    this.#connection?.addEventListener('change', this.handleConnectionChange);
  }

  willDestroy() {
    super.willDestroy();
    this.retries.destroy();
    window.removeEventListener('online', this.handleOnline);
    window.removeEventListener('offline', this.handleOffline);
    this.#connection?.removeEventListener('change', this.handleConnectionChange);
    this.cancelTimer();
  }

  get isOnline() {
    return navigator.onLine;
  }

  /** The sync service calls this when it has connected to the backend, which counts as a change of the network. */
  notifyConnectionChange() {
    this.logger.info('external connection change notification received');
    this.handleConnectionChange();
  }

  /**
   * Returns this device's address on the local network. If the application can't read the address, the client asks a
   * box which address it sees, and returns undefined if that fails, too. In a room whose box is behind the backend's
   * relay, this always returns undefined.
   */
  async getLocalIpAddress(): Promise<string | undefined> {
    if (this.socket.room?.containerised) return undefined;
    const own = await this.askShell();
    if (own) return own;
    try {
      const { box_ips } = await this.cloud.getReflectInfo();
      this.logger.info('reflectClientIp box_ips', { box_ips });
      return await this.socket.reflectClientIp(box_ips);
    } catch (error) {
      this.logger.error('failed to determine local ip address', { error });
      return undefined;
    }
  }

  private async askShell() {
    const { getLocalAddress } = this.platform.host;
    if (!getLocalAddress) return null;
    return inTime(getLocalAddress(), TIMEOUT_MS).catch((error: unknown) => {
      this.logger.warn('the application could not read the local address', { error });
      return null;
    });
  }

  handleOnline = () => {
    this.logger.info('network online event detected');
    this.trigger('network_change', 'online');
    this.announcePendingChange();
  };

  handleOffline = () => {
    this.logger.info('network offline event detected');
    this.cancelTimer();
    this.trigger('network_change', 'offline');
  };

  handleConnectionChange = () => {
    if (!this.isOnline) {
      this.#pendingChange = true;
      return;
    }
    this.logger.info('network connection change event detected');
    this.trigger('network_change', 'connection_change');
  };

  private announcePendingChange() {
    if (!this.#pendingChange || this.#timer) return;
    this.#timer = later(() => {
      this.#timer = null;
      if (!this.#pendingChange || !this.isOnline) return;
      this.#pendingChange = false;
      this.logger.info('dispatching delayed network connection change event');
      this.trigger('network_change', 'connection_change');
    }, this.connectionChangeDelayMs);
  }

  private cancelTimer() {
    if (this.#timer) cancel(this.#timer);
    this.#timer = null;
  }
}
