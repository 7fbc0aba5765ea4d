import { cancel, later, type Timer } from '@ember/runloop';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import Span from '../../lib/util/span.ts';
import type Room from '../../models/room.ts';
import type CryptoService from '../crypto/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type StorageService from '../storage/index.ts';
import Framing, { type BoxSocket, type Reply } from './framing.ts';
import { sendHandshake, supportedFeatures, type BoxFeature } from './handshake.ts';
import type { SubjectEvents } from './subjects/index.ts';

const PORT = 12_800;
const CONNECTION_TIMEOUT_MS = 5000;
/** Behind the backend's relay, a connection needs three answers: from the relay, from the backend, and from the box. */
const RELAY_TIMEOUT_MS = 15_000;
const RETRY_AFTER_MS = 2000;
const MOST_HTTPS_ERRORS = 3;
const GRACE_MS = 60_000;

/** Whoever is away from their room for longer than this may sit in another one by now, in the next lesson. */
export const LONG_ABSENCE_MS = 3 * 60_000;

export const commonClientOptions = {
  'force new connection': true,
  requestTimeout: 15_000,
  timeout: 5000,
  transports: ['polling'],
};

/**
 * Call `resolve` when `roomCode` holds the room's code. Pass true if the box should trust this device from now on, and
 * not ask for the code again.
 */
export interface RoomCodeAnswer {
  resolve: (issueToken?: boolean) => void;
}

interface LinkEvents {
  need_room_code: [RoomCodeAnswer, boolean];
  status_changed: [];
}

type Address = { ip_address: string | null; wildcard_hostname: string | null };

/** Opens the connection to a room's box, restores it after a drop, and closes it. */
export default class Link extends createTypedEvented<LinkEvents & SubjectEvents>() {
  @service declare crypto: CryptoService;
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;
  @service declare storage: StorageService;

  @tracked room: Room | null = null;
  @tracked status: 'disconnected' | 'connecting' | 'connected' | 'disconnecting' = 'disconnected';
  /** This client's id in the room. The client itself has chosen it. */
  @tracked id: string | null = null;
  /** The requests that the box understands. */
  @tracked features: BoxFeature[] | null = null;
  @tracked roomCode: string | null = null;
  /**
   * Whether the user wants the box to trust this device from now on. Keeps its value when the connection drops, because
   * the next handshake needs it.
   */
  wantsTrust?: boolean = false;
  /** The signature of the box's last challenge, in Base64. */
  @tracked signedChallenge?: string;
  /** Is true when the box may have a new address: after the user has entered the room, and after a lost connection. */
  @tracked roomNeedsReload = false;
  /**
   * The id of a room whose box may be restarting, because rooms were just combined or a box has sent the user there.
   * Failed connections to this room aren't counted as errors.
   */
  @tracked _gracefulRoomId: string | null = null;
  @tracked _chainBroken = false;
  /**
   * Is true when the relay hasn't led to the room's box in time. The client tries again at once, so `status` alone would
   * never tell the user.
   */
  @tracked isRelaySilent = false;
  /**
   * Compare this number before and after an `await`. If it is still the same, the connection hasn't ended in the
   * meantime.
   */
  linkCount = 0;
  /** Is true when there has been a connection during this stay in the room. */
  wasConnected = false;
  /** When the box was last heard during this stay. Unlike `performance.now`, this clock also runs during a sleep. */
  heardAt = Infinity;

  _forceHttp = false;
  _httpErrCount = 0;
  _httpsErrCount = 0;

  /** Send nothing while the socket isn't connected: it would keep the messages, and send them before the handshake. */
  protected socket: BoxSocket | null = null;
  protected framing = new Framing(this.logger);

  /** Ends with each attempt to connect, and in `disconnect`. An attempt that has ended opens no socket. */
  #attempt = new Span();
  #timeout?: Timer;
  #retry?: Timer;
  #graceTimer?: Timer;

  protected created() {
    this.storage.on('fake_room_connection', () => {
      // A sign-out resets this setting, too. The user is just leaving the room then, so don't connect to it again.
      if (!this.room || !this.session.isAuthenticated) return;
      this.disconnect();
      this.connect();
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

  get supportedFeatures() {
    return supportedFeatures(this.platform.canOpenPorts);
  }

  get roomName() {
    return this.storage.fakeRoomConnection ? 'FAKE ROOM CONNECTION' : (this.room?.name ?? 'Unknown');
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
    this.#attempt.end();
    this.wasConnected = false;
    this.heardAt = Infinity;
    cancel(this.#retry);
    this.cancelTimeout();
    this.#retry = undefined;
    // The user may have switched `fakeRoomConnection` on in a real room. That room's connection must still be closed.
    if (this.storage.fakeRoomConnection && !this.socket) return this.setStatus('disconnected');
    this.logger.info('disconnect');
    this._chainBroken = false;
    this.isRelaySilent = false;
    this.wantsTrust = false;
    this._forceHttp = false;
    this._httpErrCount = 0;
    this._httpsErrCount = 0;
    const { socket } = this;
    if (!socket) {
      // The client may still wait for the room's record before it opens a socket.
      if (!this.isDisconnected) this.setStatus('disconnected');
      return;
    }
    this.logger.info('disconnecting');
    this.setStatus('disconnecting');
    this._send('disconnecting');
    socket.disconnect();
    this.clearState();
    this.socket = null;
  }

  /**
   * Sends a request. Resolves with the box's reply, and rejects with it when the box refuses. Rejects with an empty
   * record when there is no connection, or when it is lost before the reply.
   */
  framedSend({ eventName, requestData }: { eventName: string; requestData?: object }, quiet = false): Promise<Reply> {
    // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- as every refusal, a reply
    if (!this.socket?.connected) return Promise.reject({});
    return this.framing.request(this.socket, eventName, requestData, quiet);
  }

  request(eventName: string, requestData?: object, quiet?: boolean) {
    return this.framedSend({ eventName, requestData }, quiet);
  }

  _send(eventName: string, record?: object, quiet?: boolean) {
    return this.framing.send(this.socket, eventName, record, quiet);
  }

  setGracefulRoomId(room_id: string | null) {
    this.logger.info('setting graceful room id', { room_id });
    this._gracefulRoomId = room_id;
    if (room_id === null) return;
    cancel(this.#graceTimer);
    this.#graceTimer = later(this, this.clearGracefulRoomId, GRACE_MS);
  }

  clearGracefulRoomId() {
    cancel(this.#graceTimer);
    this.logger.info('clearing graceful room id');
    this._gracefulRoomId = null;
  }

  /**
   * Whether to connect to the box over HTTPS. After failures, the client uses HTTP with the box's IP address instead,
   * but a page that was itself loaded over HTTPS can't do this.
   */
  shouldUseHttps() {
    if (this.platform.isHttpsContext) return true;
    return this._httpsErrCount < MOST_HTTPS_ERRORS && this.platform.backendWildcardCert && !this._forceHttp;
  }

  /**
   * Is null while the box has no address that this page can use. Never build an address from a missing name: a computer
   * that is called "null" in the user's network would get what is sent.
   */
  getSocketAddress({ ip_address, wildcard_hostname }: Address) {
    if (wildcard_hostname && this.shouldUseHttps()) return `https://${wildcard_hostname}:${PORT}`;
    return ip_address && !this.platform.isHttpsContext ? `http://${ip_address}:${PORT}` : null;
  }

  /** The box or its relay has refused the user. Signs them out if the backend refuses them, too. */
  checkSession = async () => {
    const { currentUser } = this;
    const isSameParty = currentUser.watchParty();
    if ((await currentUser.isSessionRefused()) && isSameParty()) await currentUser.identityCheck.endSession();
  };

  /** Opens a new connection after a pause. */
  connectAgain() {
    this.retry('scheduling generic connection retry', () => this.connect());
  }

  setStatus(status: Link['status']) {
    this.logStatus(status);
    this.status = status;
    if (status === 'connected') this.wasConnected = true;
    this.trigger('status_changed');
  }

  clearState() {
    this.linkCount += 1;
    this.framing.clear(this.socket);
    this.logStatus('disconnected');
    this.status = 'disconnected';
    this.id = null;
    this.features = null;
    this.signedChallenge = undefined;
  }

  private logStatus(status: string) {
    if (status !== this.status) this.logger.info(`socket status is now: ${status}`);
  }

  private async createConnection() {
    this.#attempt.end();
    const isCurrent = this.#attempt.watch();
    await this.reloadRoom();
    try {
      const { openSocket } = await import('./open-socket.ts');
      const relay = this.room?.containerised && (await import('./relay.ts'));
      const { room } = this;
      if (!isCurrent() || !room || this.socket) return;
      if (room.isUnsupported) return this.setStatus('disconnected');
      const query = { features: JSON.stringify(this.supportedFeatures) };
      const address = this.getSocketAddress(room);
      this.logger.info('opening a socket', { address, room: room.id });
      if (relay) this.setUpSocket(new relay.default(openSocket, this, room.id ?? ''));
      else if (address) this.setUpSocket(openSocket(address, { ...commonClientOptions, query }));
      else {
        this.logger.warn('the room has no address yet');
        this.roomNeedsReload = true;
        this.createConnectionLater();
      }
    } catch (error) {
      // Loading the socket library can fail, for example without a network.
      this.logger.warn('failed to open a socket', { error });
      if (isCurrent()) this.createConnectionLater();
    }
  }

  /** Asks the backend for the box's address where it may have changed. Without an answer, the last one must do. */
  private async reloadRoom() {
    const { isGraceful, room, roomNeedsReload } = this;
    if (!room || !(roomNeedsReload || (isGraceful && !room.ip_address))) return;
    try {
      await room.reload();
      if (this.room === room) this.roomNeedsReload = false;
    } catch (error) {
      this.logger.warn('failed to reload room', { error });
    }
  }

  private createConnectionLater() {
    this.retry('scheduling connection retry', () => void this.createConnection());
  }

  protected setUpSocket(socket: BoxSocket) {
    this.socket = socket;
    // A further attempt to connect doesn't restart a timeout that already runs.
    const timeout = this.room?.containerised ? RELAY_TIMEOUT_MS : CONNECTION_TIMEOUT_MS;
    this.#timeout ??= later(this, this.handleTimeout, timeout);
    // A socket that was closed can still raise events.
    const whileOpen = (handle: (detail: unknown) => unknown) => (detail: unknown) => {
      if (this.socket === socket) handle(detail);
    };
    socket.on('connect', whileOpen(this.handleConnect));
    socket.on('disconnect', whileOpen(this.handleDrop));
    // The answer to the question that the socket library sends every 25 s.
    socket.on(
      'pong',
      whileOpen(() => (this.heardAt = Date.now())),
    );
    socket.on('refused', whileOpen(this.checkSession));
    socket.on('connect_error', whileOpen(this.handleConnectError));
    socket.on(
      'error',
      whileOpen((error) => this.logger.warn('socket error', { error })),
    );
    socket.on(
      'reconnect',
      whileOpen(() => this.logger.info('socket reconnect')),
    );
  }

  private handleConnect = () => {
    this.cancelTimeout();
    this.isRelaySilent = false;
    this.setStatus('connecting');
    void sendHandshake(this);
  };

  private handleConnectError = (error: unknown) => {
    this.logger.warn('socket connect_error', { error });
    this.incrementErrorCount();
    this.createConnectionLater();
  };

  private handleDrop = (reason: unknown) => {
    if (this.isConnected) {
      this.logger.info('socket disconnect');
      this.roomNeedsReload = !this.room?.containerised;
      this.clearState();
      if (this.room?.containerised) {
        this.cleanUp();
        void this.createConnection();
      } else if (reason === 'io server disconnect') {
        // The box has closed the connection. The socket library doesn't connect again by itself then.
        this.connectAgain();
      }
    } else if (this.isConnecting) {
      this.logger.info('socket disconnect while handshaking');
      this.connectAgain();
    }
  };

  private handleTimeout() {
    this.#timeout = undefined;
    this.isRelaySilent = this.room?.containerised ?? false;
    this.setStatus('disconnected');
    this.logger.warn('connection timeout');
    // After a power cut, a box may get its new address only now.
    this.roomNeedsReload = true;
    // Let the next attempt use HTTP instead of HTTPS, if this page may do that. Do this even if there is no socket any
    // more, because the socket may have given up just before this timeout.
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
    }, RETRY_AFTER_MS);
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
