import type { types } from 'mediasoup-client';
import type { BoxAnnouncementHandle, DestinationBox, EndReason } from '../broadcast/boxes.ts';
import { BOX_CONNECTION_TIMEOUT_MS, BOX_START_TIMEOUT_MS } from '../broadcast/index.ts';
import { sign } from './handshake.ts';
import type SocketService from './index.ts';
import { openSocket } from './open-socket.ts';
import RelaySocket from './relay.ts';

const MESSAGE = 'announcements_video_start';

export interface Announcement {
  liveBroadcastId: string;
  groupId: string;
  sessionId: string;
  /** The formats in which this computer's media server can send picture and sound. */
  rtpCapabilities: types.RtpCapabilities;
  /** Prepares the streams for a box with these capabilities. The result is sent to the box. */
  createConsumers: (boxCapabilities: unknown) => Promise<object>;
  /** Connects this computer's media server with the box. The streams that `createConsumers` has prepared then run. */
  connectConsumers: (dtlsParameters: unknown, transportId: unknown) => Promise<unknown>;
  onEnd: (reason: EndReason) => void;
}

interface Visit {
  socket: RelaySocket;
  /** The signature of the box's challenge. Every order to the box must contain it. */
  challenge?: string;
  /** Makes a `connect` or `start` fail that still waits for the box. */
  giveUp: (error: Error) => void;
}

type Answer = Record<string, unknown>;

/** Makes a box behind the relay play a live announcement. The user doesn't enter the box's room for this. */
export default class VideoAnnouncement implements BoxAnnouncementHandle {
  #visit?: Visit;

  constructor(
    private socket: SocketService,
    private box: DestinationBox,
    private announcement: Announcement,
  ) {}

  async connect() {
    const { announcement, box, socket: room } = this;
    if (!box.containerised) throw new Error('video announcements feature only supported on duru displays');
    const accepted = Promise.withResolvers<void>();
    const socket = new RelaySocket(openSocket, room, String(box.room_id));
    const visit: Visit = { giveUp: accepted.reject, socket };
    this.#visit = visit;
    const end = (reason: EndReason) => {
      // When `stop` closes the socket, the socket raises "disconnect". Don't report this as an end: `stop` has cleared
      // `#visit`.
      if (this.#visit === visit) announcement.onEnd(reason);
    };
    socket.on('connect', () => socket.emit(MESSAGE, { identity: this.#identity }));
    socket.on(MESSAGE, (answer) => {
      const { challenge, reason, reason_type, success } = answer as Answer;
      if (success) return;
      if (reason === 'later') return end(String(reason_type));
      if (reason !== 'challenge') return end('error');
      sign(room, challenge).then(
        (signature) => {
          visit.challenge = signature;
          accepted.resolve();
        },
        (error: unknown) => room.logger.error('challenge signing error for an announcement', { error }),
      );
    });
    socket.on('disconnect', () => end('disconnect'));
    socket.on('error', () => end('error'));
    socket.on('player_end', () => end('stop'));
    socket.on('createTransport', (request) => {
      const { rtpCapabilities } = request as Answer;
      this.#relay(visit, async () => {
        await this.#order(visit, 'setup_transport_and_consumer', await announcement.createConsumers(rtpCapabilities));
      });
    });
    socket.on('createConsumer', (request) => {
      const { dtlsParameters, transportId } = request as Answer;
      this.#relay(visit, () => announcement.connectConsumers(dtlsParameters, transportId));
    });

    const patience = setTimeout(() => {
      end('timeout');
      this.stop();
    }, BOX_CONNECTION_TIMEOUT_MS);
    try {
      await accepted.promise;
    } finally {
      clearTimeout(patience);
      room.logger.info('video announcement settled', { box });
    }
  }

  async start() {
    const visit = this.#visit;
    if (!visit) throw new Error('there is no link to the box');
    const ready = Promise.withResolvers<void>();
    visit.giveUp = ready.reject;
    visit.socket.on('player_ready', () => ready.resolve());
    const patience = setTimeout(() => ready.reject(new Error('the player is not ready')), BOX_START_TIMEOUT_MS);
    const { rtpCapabilities } = this.announcement;
    this.#relay(visit, () => this.#order(visit, 'init_device', { rtpCapabilities }));
    try {
      await ready.promise;
    } finally {
      clearTimeout(patience);
      visit.socket.off('player_ready');
    }
  }

  stop() {
    const visit = this.#visit;
    if (!visit) return;
    this.#visit = undefined;
    visit.giveUp(new Error('the announcement was ended'));
    // The connection to the box closes right after the order to end the announcement, so the box's answer may not
    // arrive.
    this.#order(visit, 'stop', {}).catch(() => {});
    visit.socket.close();
  }

  get #identity() {
    return this.socket.session.read('identity');
  }

  async #order({ challenge, socket }: Visit, action: string, body: object) {
    if (!challenge || !socket.connected) return;
    const { groupId, liveBroadcastId, sessionId } = this.announcement;
    const order = {
      action,
      body,
      challenge,
      identity: this.#identity,
      live_broadcast_group_id: groupId,
      live_broadcast_id: liveBroadcastId,
      live_broadcast_session_id: sessionId,
    };
    await new Promise((resolve, reject) => socket.emit(MESSAGE, order, { reject, resolve }));
  }

  /**
   * Runs one step of the setup between the box and the media server. Its failure is only logged: `start` then ends with
   * its timeout.
   */
  #relay(visit: Visit, step: () => Promise<unknown>) {
    step().catch((error: unknown) => {
      if (this.#visit === visit) this.socket.logger.warn('a step of the announcement failed', { error });
    });
  }
}
