import { cancel, later, next, type Timer } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import type Owner from '@ember/owner';
import { capResolution } from '../../lib/util/capResolution.ts';
import { sendHandshake } from './handshake.ts';
import { listenForPushes } from './pushes.ts';
import RoomRequests from './room-requests.ts';
import type { BoxSocket } from './wire.ts';

export type { RoomCodeAnswer } from './state.ts';
export type { DisplayRecord } from './wire.ts';

const PORT = 12_800;
const CONNECTION_TIMEOUT = 5000;
const RETRY_AFTER = 2000;
const MOST_HTTPS_ERRORS = 3;
const GRACE = 60_000;

export const commonClientOptions = {
  'force new connection': true,
  requestTimeout: 15_000,
  timeout: 5000,
  transports: ['polling'],
};

type Address = { ip_address: string | null; wildcard_hostname: string | null };

/**
 * The link to the room that the user is in. Here is how it opens, is kept and ends; the modules beside this one
 * hold what the box has said (`state.ts`), what follows from it (`features.ts`, `views.ts`) and what can be asked of it.
 */
export default class SocketService extends RoomRequests {
  /** A room that is restarting, for which errors are no sign of a broken network. */
  @tracked _gracefulRoomId: string | null = null;
  @tracked _chainBroken = false;
  _forceHttp = false;
  _httpErrCount = 0;
  _httpsErrCount = 0;

  /** Counts the attempts: what an older one still waits for must open nothing. */
  #attempt = 0;
  #timeout?: Timer;
  #retry?: Timer;
  #graceTimer?: Timer;

  constructor(owner: Owner) {
    super(owner);
    next(this, () => {
      if (this.isDestroying) return;
      this.storage.on('fake_room_connection', () => {
        if (!this.room) return;
        this.disconnect();
        this.connect();
      });
    });
  }

  willDestroy() {
    super.willDestroy();
    cancel(this.#graceTimer);
    this.disconnect();
  }

  get isDisconnected() {
    return this.status === 'disconnected';
  }

  get isConnecting() {
    return this.status === 'connecting';
  }

  get isConnected() {
    return this.status === 'connected';
  }

  get isDisconnecting() {
    return this.status === 'disconnecting';
  }

  get isChainBroken() {
    return this._chainBroken;
  }

  get isGraceful() {
    return this.room !== null && this._gracefulRoomId === this.room.id;
  }

  get requiresLocalNetworkPermissions() {
    return this.platform.requiresLocalNetworkPermissions && !this.room?.containerised;
  }

  connect() {
    if (this.storage.fakeRoomConnection) return this.setStatus('connected');
    if (this.socket) return;
    this.logger.info('connect', { forceHttp: this._forceHttp });
    this.clearState();
    this.setStatus('connecting');
    void this.createConnection();
  }

  disconnect() {
    this.#attempt += 1;
    cancel(this.#retry);
    this.cancelTimeout();
    this.#retry = undefined;
    // The setting may have come while a real link was up.
    if (this.storage.fakeRoomConnection && !this.socket) return this.setStatus('disconnected');
    this.logger.info('disconnect');
    this._chainBroken = false;
    this._forceHttp = false;
    this._httpErrCount = 0;
    this._httpsErrCount = 0;
    const { socket } = this;
    if (!socket) return;
    this.logger.info('disconnecting');
    this.setStatus('disconnecting');
    this._send('disconnecting');
    socket.disconnect();
    this.clearState();
    this.socket = null;
    // One that runs without its panel stays behind in its room, too.
    if (this.timer.timing) this.forgetTimer();
  }

  /** Tells the box how this client streams. */
  setConfig(config: Record<string, unknown> = {}) {
    const { proxy_password, proxy_username, ...requestData } = config;
    if (this.currentUser.enableProxyPassthrough) Object.assign(requestData, { proxy_password, proxy_username });
    const { resolution } = requestData;
    if (!this.hasMultipleResolutionFeature) requestData.full_hd = resolution === '1080';
    if (typeof resolution === 'string') {
      const limit = this.platform.getStreamResolutionLimit(this.stream.streamingMethod);
      requestData.resolution = capResolution(resolution, limit?.resolution);
    }
    return this.framedSend({ eventName: 'set_config', requestData });
  }

  setGracefulRoomId(room_id: string | null) {
    this.logger.info('setting graceful room id', { room_id });
    this._gracefulRoomId = room_id;
    if (room_id === null) return;
    cancel(this.#graceTimer);
    this.#graceTimer = later(this, this.clearGracefulRoomId, GRACE);
  }

  clearGracefulRoomId() {
    cancel(this.#graceTimer);
    this.logger.info('clearing graceful room id');
    this._gracefulRoomId = null;
  }

  /** Some networks block the boxes' names; their plain addresses are the way around, unless the page is secure itself. */
  shouldUseHttps() {
    if (this.platform.isHttpsContext) return true;
    return this._httpsErrCount < MOST_HTTPS_ERRORS && this.platform.backendWildcardCert && !this._forceHttp;
  }

  getSocketAddress({ ip_address, wildcard_hostname }: Address) {
    return this.shouldUseHttps() ? `https://${wildcard_hostname}:${PORT}` : `http://${ip_address}:${PORT}`;
  }

  /** After a handshake that has led nowhere. */
  connectAgain() {
    this.retry('scheduling generic connection retry', () => this.connect());
  }

  setStatus(status: SocketService['status']) {
    this.logStatus(status);
    this.status = status;
    this.trigger('status_changed');
  }

  clearState() {
    this.linkCount += 1;
    this.clearRequests();
    this.logStatus('disconnected');
    this.status = 'disconnected';
    this.emptyRoom();
    if (this.timer.showTimer) this.forgetTimer();
  }

  /** Which address this device has is a question for boxes of its own network; nobody asks them yet. */
  reflectClientIp(_boxAddresses: string[]): Promise<string | undefined> {
    return Promise.resolve(undefined);
  }

  /** Only here: the box is out of reach by now, and the room keeps its timer. */
  private forgetTimer() {
    void this.timer.fullReset().catch(() => {});
  }

  private logStatus(status: string) {
    if (status !== this.status) this.logger.info(`socket status is now: ${status}`);
  }

  private async createConnection() {
    const attempt = (this.#attempt += 1);
    await this.reloadRoom();
    try {
      const { default: open } = await import('socket.io-client-2');
      const { room } = this;
      if (attempt !== this.#attempt || !room || this.socket) return;
      const query = { features: JSON.stringify(this.supportedFeatures) };
      this.setUpSocket(open(this.getSocketAddress(room), { ...commonClientOptions, query }));
    } catch (error) {
      // The library comes over the network, too.
      this.logger.warn('failed to open a socket', { error });
      if (attempt === this.#attempt) this.createConnectionLater();
    }
  }

  private createConnectionLater() {
    this.retry('scheduling connection retry', () => void this.createConnection());
  }

  /** A box that has restarted may have another address. */
  private async reloadRoom() {
    const { room } = this;
    if (!room || !(this.roomNeedsReload || (this.isGraceful && !room.ip_address))) return;
    try {
      await room.reload();
      this.roomNeedsReload = false;
    } catch (error) {
      this.logger.warn('failed to reload room', { error });
    }
  }

  private setUpSocket(socket: BoxSocket) {
    this.socket = socket;
    // One wait for the whole connection, however many attempts it takes.
    this.#timeout ??= later(this, this.handleTimeout, CONNECTION_TIMEOUT);
    // A socket that has been given up may still have something to say.
    const whileOpen = (handle: (detail: unknown) => void) => (detail: unknown) => {
      if (this.socket === socket) handle(detail);
    };
    socket.on('connect', whileOpen(this.handleConnect));
    socket.on('disconnect', whileOpen(this.handleDrop));
    socket.on('connect_error', whileOpen(this.handleConnectError));
    socket.on(
      'error',
      whileOpen((error) => this.logger.warn('socket error', { error })),
    );
    socket.on(
      'reconnect',
      whileOpen(() => this.logger.info('socket reconnect')),
    );
    listenForPushes(this, socket, (handle) => this.inbox.push(handle));
  }

  private handleConnect = () => {
    this.cancelTimeout();
    this.setStatus('connecting');
    void sendHandshake(this, false);
  };

  private handleConnectError = (error: unknown) => {
    this.logger.warn('socket connect_error', { error });
    this.incrementErrorCount();
    this.createConnectionLater();
  };

  private handleDrop = (reason: unknown) => {
    if (this.isConnected) {
      this.logger.info('socket disconnect');
      this.roomNeedsReload = true;
      this.clearState();
      // The socket comes back by itself, but not where the box has ended the link.
      if (reason === 'io server disconnect') this.connectAgain();
    } else if (this.isConnecting) {
      this.logger.info('socket disconnect while handshaking');
      this.connectAgain();
    }
  };

  private handleTimeout() {
    this.#timeout = undefined;
    this.setStatus('disconnected');
    this.logger.warn('connection timeout');
    // Also when the socket has just given up by itself, as it does where a firewall swallows everything.
    if (this.shouldUseHttps()) this._forceHttp = true;
    if (!this.socket) return this.logger.warn('socket unavailable (connection timeout)');
    this.incrementErrorCount();
    this.cleanUp();
    this.connect();
  }

  private retry(reason: string, connect: () => void) {
    this.cleanUp();
    if (this.#retry) return;
    this.logger.info(reason);
    this.#retry = later(() => {
      this.#retry = undefined;
      connect();
    }, RETRY_AFTER);
  }

  private cleanUp() {
    this.clearState();
    this.socket?.close();
    this.socket = null;
  }

  private cancelTimeout() {
    cancel(this.#timeout);
    this.#timeout = undefined;
  }

  private incrementErrorCount() {
    if (this.isGraceful) return;
    if (this.shouldUseHttps()) this._httpsErrCount += 1;
    else this._httpErrCount += 1;
    this.logger.warn('incrementing error count', {
      httpErrCount: this._httpErrCount,
      httpsErrCount: this._httpsErrCount,
    });
  }
}
