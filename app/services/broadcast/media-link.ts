import { Device, type types } from 'mediasoup-client';
import { io } from 'socket.io-client';
import type Logger from '../../lib/logger/index.ts';

const ADDRESS = 'http://127.0.0.1:12819';

const START_BITRATE_KBPS = 1000;

/** The data that this client or a box needs to open a connection for picture and sound to the media server. */
type Transport = Required<Pick<types.TransportOptions, 'id' | 'iceParameters' | 'iceCandidates' | 'dtlsParameters'>>;

interface Replies {
  getRtpCapabilities: { rtpCapabilities: types.RtpCapabilities };
  createProducerTransport: Transport;
  'transport-connect': object;
  'transport-produce': { producerId: string };
  'plain-create': {
    codecs: types.RtpCodecCapability[];
    consumer: { id: string; rtpParameters: types.RtpParameters };
    transport: { rtcpTuple?: { localPort: number } };
  };
  'plain-resume': object;
  'close-consumer': object;
  createWebRtcTransport: Transport;
  createConsumer: Required<Pick<types.ConsumerOptions, 'id' | 'kind' | 'rtpParameters' | 'producerId'>> & {
    type: string;
    producerPaused: boolean;
  };
  connectConsumer: object;
}

export interface Limits {
  /** The highest bit rate of the announcement's picture, in bits per second. */
  bitrate: number;
  frameRate: number;
}

/** The media server's ids for the picture and the sound. */
export interface Producers {
  video: string;
  audio: string;
}

/** The link to this computer's media server, which gets picture and sound once and sends them to every box. */
export default class MediaLink {
  #socket = io(ADDRESS, { forceNew: true });
  #transport?: types.Transport;
  #audio?: types.Producer;

  constructor(private logger: Logger) {}

  get isConnected() {
    return this.#socket.connected;
  }

  on(name: 'connect' | 'disconnect', handler: () => void) {
    this.#socket.on(name, handler);
  }

  async request<Name extends keyof Replies>(name: Name, body: object = {}) {
    const reply = (await this.#socket.emitWithAck(name, body)) as Replies[Name] & { error?: string };
    if (reply.error) throw new Error(`${name}: ${reply.error}`);
    return reply;
  }

  /** Sends picture and sound to the media server. Resolves with their ids. */
  async produce(video: MediaStreamTrack, audio: MediaStreamTrack, ips: string[], limits: Limits): Promise<Producers> {
    const { rtpCapabilities: routerRtpCapabilities } = await this.request('getRtpCapabilities');
    const device = await Device.factory();
    await device.load({ routerRtpCapabilities });
    const transport = device.createSendTransport(await this.request('createProducerTransport'));
    this.#transport?.close();
    this.#transport = transport;
    const { id: transportId } = transport;
    transport.on('connect', ({ dtlsParameters }, confirm) => {
      this.request('transport-connect', { dtlsParameters, transportId }).catch((error: unknown) =>
        this.logger.warn('transport connect error', { error }),
      );
      confirm();
    });
    transport.on('produce', ({ appData, kind, rtpParameters }, confirm, fail) => {
      this.request('transport-produce', { appData, destinationIps: ips, kind, rtpParameters, transportId }).then(
        ({ producerId: id }) => confirm({ id }),
        fail,
      );
    });
    transport.on('connectionstatechange', (state) => this.logger.info('transport state changed', { state }));

    // Don't let the transport stop the tracks when it closes, because the page still needs the microphone.
    const stopTracks = false;
    const picture = await transport.produce({
      codecOptions: { videoGoogleStartBitrate: START_BITRATE_KBPS },
      encodings: [{ maxBitrate: limits.bitrate, maxFramerate: limits.frameRate }],
      stopTracks,
      track: video,
    });
    this.#audio = await transport.produce({
      codecOptions: { opusDtx: false, opusMaxAverageBitrate: 32_000, opusStereo: false },
      stopTracks,
      track: audio,
    });
    return { video: picture.id, audio: this.#audio.id };
  }

  async replaceAudio(track: MediaStreamTrack) {
    await this.#audio?.replaceTrack({ track });
  }

  close() {
    this.#transport?.close();
    this.#socket.off();
    this.#socket.disconnect();
  }
}
