import { numberP, objectP, stringP, validate, type Validated } from '../../lib/validation/index.ts';
import type { BoxSocket } from '../socket/framing.ts';
import { openSocket } from '../socket/open-socket.ts';
import { maybeP } from '../../lib/validation/tolerant.ts';
import type { BoxAnnouncementHandle, DestinationBox, EndReason } from './boxes.ts';
import { BOX_CONNECTION_TIMEOUT_MS, BOX_START_TIMEOUT_MS, type BroadcastOptions } from './index.ts';
import type MediaLink from './media-link.ts';
import type { Producers } from './media-link.ts';

/** The port on which the player of an older box listens. */
const LEGACY_BOX_PORT = 3001;

const portsP = objectP({
  A_BOX_RTP_PORT: numberP,
  A_BOX_RTCP_PORT: numberP,
  V_BOX_RTP_PORT: numberP,
  V_BOX_RTCP_PORT: numberP,
  SENDER_RTCP_IP: stringP,
});
const refusalP = objectP({ reason: maybeP(stringP) });

const REFUSALS = new Map([
  ['Another Live Broadcast is on-going', 'busy_another_announcement'],
  ['Emergency is on-going', 'busy_emergency'],
]);

type Emitter = BoxSocket & { emit(name: string, record?: object, acknowledge?: (reply: unknown) => void): unknown };

/** One run of the box's player: its connection, and the two streams that the media server sends to its ports. */
interface Visit {
  socket: Emitter;
  ports?: Validated<typeof portsP>;
  consumers?: Producers;
  ready: PromiseWithResolvers<void>;
  /** Ends the wait for the box: a `connect` or `start` that is still running fails. */
  giveUp: (error: Error) => void;
}

/** Controls the player of an older box, which takes plain packets and can be reached only at its IP address. */
export default class OlderBox implements BoxAnnouncementHandle {
  #visit?: Visit;

  constructor(
    private box: DestinationBox,
    private link: MediaLink,
    private producers: Producers,
    private options: BroadcastOptions,
    private events: { started: () => void; ended: (reason: EndReason) => void },
  ) {}

  async connect() {
    if (this.#visit) throw new Error('legacy box socket not cleaned up yet');
    const socket = openSocket(`http://${this.box.ip_address}:${LEGACY_BOX_PORT}`, {
      forceNew: true,
      reconnection: false,
    }) as Emitter;
    const accepted = Promise.withResolvers<void>();
    const ready = Promise.withResolvers<void>();
    // Without this handler, the browser would report an error when `ready` is rejected before `start` waits for it.
    ready.promise.catch(() => {});
    const visit: Visit = {
      socket,
      ready,
      giveUp: (error) => {
        accepted.reject(error);
        ready.reject(error);
      },
    };
    this.#visit = visit;
    const end = (reason: EndReason) => {
      // When `stop` closes the socket, the socket raises "disconnect". Don't report this as an end: `stop` has cleared
      // `#visit`.
      if (this.#visit === visit) this.events.ended(reason);
    };
    socket.on('disconnect', () => end('disconnect'));
    socket.on('error', () => end('error'));
    socket.on('connect_error', () => end('connect_error'));
    socket.on('player_end', () => end('stop'));
    socket.on('player_ready', () => void this.#play(visit).then(ready.resolve, () => end('error')));
    socket.on('connect', () => {
      socket.emit('getPorts', {}, (reply) => {
        try {
          const { reason } = validate(reply, refusalP);
          if (reason) return end(REFUSALS.get(reason) ?? 'unknown');
          visit.ports = validate(reply, portsP);
          accepted.resolve();
        } catch {
          end('error');
        }
      });
    });
    const patience = setTimeout(() => end('timeout'), BOX_CONNECTION_TIMEOUT_MS);
    await accepted.promise.finally(() => clearTimeout(patience));
  }

  /** Makes the box play the announcement. Resolves when the box's player is ready. */
  async start() {
    const visit = this.#visit;
    if (!visit?.ports) throw new Error('cannot start player, producers not ready');
    const { ready, socket } = visit;
    const { A_BOX_RTCP_PORT, A_BOX_RTP_PORT, SENDER_RTCP_IP, V_BOX_RTCP_PORT, V_BOX_RTP_PORT } = visit.ports;
    const patience = setTimeout(() => ready.reject(new Error('the player is not ready')), BOX_START_TIMEOUT_MS);
    try {
      const { options, producers } = this;
      const common = { BOX_IP: this.box.ip_address, SENDER_RTCP_IP };
      const [video, audio] = [
        await this.#send(producers.video, { ...common, BOX_RTP_PORT: V_BOX_RTP_PORT, BOX_RTCP_PORT: V_BOX_RTCP_PORT }),
        await this.#send(producers.audio, { ...common, BOX_RTP_PORT: A_BOX_RTP_PORT, BOX_RTCP_PORT: A_BOX_RTCP_PORT }),
      ];
      visit.consumers = { video: video.id, audio: audio.id };
      const order = {
        video: video.description,
        audio: audio.description,
        live_broadcast_group_id: options.liveBroadcastGroupId,
        live_broadcast_id: options.liveBroadcastId,
        live_broadcast_session_id: options.liveBroadcastSessionId,
        user_id: options.userId,
        user_name: options.userName,
      };
      // The box's answer only confirms the order. The player has started when the box sends "player_ready".
      socket.emit('startPlayer', order, () => {});
      await ready.promise;
    } finally {
      clearTimeout(patience);
    }
  }

  stop() {
    const visit = this.#visit;
    if (!visit) return;
    this.#visit = undefined;
    visit.giveUp(new Error('the announcement was ended'));
    if (visit.socket.connected) visit.socket.emit('stopPlayer');
    visit.socket.close();
    const { audio, video } = visit.consumers ?? {};
    // Closing a stream may fail, because the media server may have stopped already, and its streams with it.
    for (const consumerId of [audio, video])
      if (consumerId) this.link.request('close-consumer', { consumerId }).catch(() => {});
  }

  /** Prepares one stream to the box. `#play` starts it. */
  async #send(producerId: string, target: { BOX_RTP_PORT: number; BOX_RTCP_PORT: number }) {
    const { codecs, consumer, transport } = await this.link.request('plain-create', { ...target, producerId });
    const description = {
      localRtcpPort: transport.rtcpTuple?.localPort,
      remoteRtcpPort: target.BOX_RTCP_PORT,
      remoteRtpPort: target.BOX_RTP_PORT,
      rtpCapabilities: { codecs, rtcpFeedback: [] },
      rtpParameters: consumer.rtpParameters,
    };
    return { description, id: consumer.id };
  }

  async #play({ consumers }: Visit) {
    if (!consumers) throw new Error('player ready, consumers not ready');
    await this.link.request('plain-resume', { consumerId: consumers.video });
    await this.link.request('plain-resume', { consumerId: consumers.audio });
    this.events.started();
  }
}
