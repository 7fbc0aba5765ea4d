import type { types } from 'mediasoup-client';
import type Logger from '../../../lib/logger/index.ts';
import type SocketService from '../../../services/socket/index.ts';

interface Start {
  /** Is true if the box refuses this device, because too many devices already watch the stream. */
  consumerLimit?: boolean;
  /** The box sends this field when nothing is shared at the moment, so that there is no picture yet. */
  wait?: boolean;
  /** Is true when the presenter has paused the stream. */
  paused?: boolean;
  streamId?: string;
}

/**
 * One attempt to receive the classroom stream: the connection over which the box sends the shared picture to this
 * device.
 */
export default class Reception {
  /** The id that the box has given to the stream. */
  streamId: string | null = null;

  #device?: types.Device;
  #transport?: types.Transport;
  #consumer?: types.Consumer;
  #closed = false;

  constructor(
    private socket: SocketService,
    private logger: Logger,
  ) {}

  get track() {
    return this.#consumer?.track;
  }

  /** Agrees with the box on a connection. The connection is made later, when `start` asks for the picture. */
  async open() {
    const { Device } = await import('mediasoup-client');
    this.#device = await Device.factory();
    const reply = await this.#ask('consumerSetupTransport');
    const { dtlsParameters, iceCandidates, iceParameters, id, routerRtpCapabilities } =
      reply as unknown as types.TransportOptions & { routerRtpCapabilities: types.RtpCapabilities };
    await this.#device.load({ routerRtpCapabilities });
    // If this reception has been closed meanwhile, don't create a transport, because nothing would close it.
    if (this.#closed) return;
    this.#transport = this.#device.createRecvTransport({
      dtlsParameters: { ...dtlsParameters, role: 'auto' },
      iceCandidates,
      iceParameters,
      id,
    });
    this.#transport.on('connect', ({ dtlsParameters: own }, confirm, fail) => {
      this.#ask('consumerConnectTransport', own).then(confirm, (error: Error) => {
        this.logger.warn('the box did not connect the classroom stream', { error });
        fail(error);
      });
    });
  }

  /** Asks the box for the picture. There is no `track` if nothing is shared or no more devices can watch. */
  async start(): Promise<Start> {
    if (!this.#device || !this.#transport) {
      this.logger.warn('there is no connection for the classroom stream');
      return {};
    }
    const reply = await this.#ask('consumerStart', this.#device.recvRtpCapabilities);
    this.logger.info('consumerStart reply', { reply });
    const { id, kind, producerId, rtpParameters, streamId, ...start } = reply as unknown as Start &
      types.ConsumerOptions;
    if (start.consumerLimit || start.wait !== undefined || this.#closed) return start;
    this.streamId = streamId ?? null;
    this.#consumer = await this.#transport.consume({ id, kind, producerId, rtpParameters });
    return start;
  }

  /** Tells the box to send the picture, now that this device is ready to show it. */
  resume() {
    return this.#ask('consumerResume');
  }

  close() {
    this.#closed = true;
    this.#transport?.close();
    this.#consumer?.close();
  }

  #ask(type: string, payload: object = {}) {
    return this.socket.livestreamMediasoupMessage(type, payload);
  }
}
