import config from '../../../config/index.ts';
import type { Resolution, WebrtcCodec } from '../../../lib/enums/index.ts';
import type Logger from '../../../lib/logger/index.ts';
import type SocketService from '../../../services/socket/index.ts';
import { readCandidate, type IceMessage } from './candidates.ts';
import type WebrtcBridge from './index.gts';
import { rewriteAnswer, rewriteOffer } from './sdp.ts';

/** A picture may take this many times the bit rate with which it starts, if the network carries it. */
const PICTURE_HEADROOM = 2;
/** What the offer asks for, so that music sounds well. */
const SOUND_BITRATE = 128_000;

export interface BoxMessage {
  ice?: IceMessage | null;
  sdp?: string | null;
}

export interface Connection {
  peer: RTCPeerConnection;
  /** Whether the offer had sound. Without a new offer, this connection can't send any otherwise. */
  hasSound?: boolean;
  /**
   * The ICE candidates (network addresses) that the box has sent before its answer. They wait here until the answer is
   * set. Then this is null.
   */
  stashed: IceMessage[] | null;
  /**
   * The socket's `linkCount` when the client sent the offer. If `linkCount` has changed since, that link to the box is
   * gone. Is null if no offer was sent, for example because the box didn't list the display.
   */
  offeredOn: number | null;
  /** The id of the display on which a film plays. Is undefined for a share. */
  displayId?: string;
}

/** Sets up the page's WebRTC connections to the room's box, for shares and for films. */
export class Signalling {
  /** The connection that made the latest offer. The box doesn't say to which connection an answer belongs. */
  #answered: Connection | null = null;

  private logger: Logger;
  private socket: SocketService;

  constructor(private bridge: WebrtcBridge) {
    this.logger = bridge.logger;
    this.socket = bridge.socket;
  }

  createConnection(iceServers: RTCIceServer[], displayId?: string): Connection {
    this.logger.info('creating RTCPeerConnection');
    const peer = new RTCPeerConnection({ bundlePolicy: 'max-bundle', iceServers, rtcpMuxPolicy: 'require' });
    const connection: Connection = { displayId, offeredOn: null, peer, stashed: [] };
    peer.addEventListener('icecandidate', ({ candidate }) => {
      if (candidate) this.logger.info('sending ice candidate', { candidate });
      else this.logger.info('no more ice candidates');
      const ice = { candidate: candidate?.candidate ?? '', sdpMLineIndex: candidate?.sdpMLineIndex ?? 0 };
      this.#send(connection, { type: 'ice', ice }).catch((error: unknown) => {
        this.logger.warn('failed to send an ice candidate', { error });
      });
    });
    return connection;
  }

  async getIceServers() {
    const servers: RTCIceServer[] = config.stunServer ? [{ urls: `stun:${config.stunServer}` }] : [];
    if (!this.socket.room?.containerised) return servers;
    try {
      const { ice_servers } = await this.bridge.cloud.getIceServers();
      if (ice_servers.length === 0) this.logger.warn('received no ice servers');
      return [...servers, ...ice_servers];
    } catch (error) {
      this.logger.error('failed to fetch ice servers', { error });
      return servers;
    }
  }

  /**
   * Adds a picture and its sound, with limits of their own. Otherwise the browser holds each picture to 2.5 Mbit/s and
   * sound to 32 kbit/s, whatever the network carries. The picture is sent `shrinkBy` times smaller than it is.
   */
  addTracks({ peer }: Connection, capture: MediaStream, resolution?: Resolution, shrinkBy = 1) {
    const startBitrate = this.bridge.stream.getTargetQualityStartingAdaptiveBitrate(resolution);
    const picture = {
      scaleResolutionDownBy: shrinkBy,
      ...(startBitrate && { maxBitrate: 1000 * PICTURE_HEADROOM * startBitrate }),
    };
    for (const track of capture.getTracks()) {
      const encoding = track.kind === 'video' ? picture : { maxBitrate: SOUND_BITRATE };
      peer.addTransceiver(track, { sendEncodings: [encoding], streams: [capture] });
    }
  }

  async makeOffer(connection: Connection, codec: WebrtcCodec | null, isCurrent: () => boolean) {
    const { socket } = this;
    const { peer } = connection;
    const offer = await peer.createOffer({ offerToReceiveAudio: true, offerToReceiveVideo: true });
    await peer.setLocalDescription({ sdp: rewriteOffer(offer.sdp ?? ''), type: 'offer' });
    if (!isCurrent()) return;
    if (codec) this.#preferCodec(peer, codec);
    const sdp = peer.localDescription?.sdp;
    if (!sdp) throw new Error('localDescription not set');
    this.logger.info('sending offer', { sdp });
    connection.offeredOn = this.#displayOf(connection) && socket.linkCount;
    this.#answered = connection;
    try {
      await this.#send(connection, { type: 'sdp', sdp });
    } catch (error) {
      // Ignore the failure if the link to the box was lost, because a share offers again over the next link. Ignore it
      // also if the box no longer lists the display.
      if (connection.offeredOn === socket.linkCount && this.#displayOf(connection)) throw error;
    }
  }

  /**
   * Whether the connection of a running share has failed, or can no longer get an answer from the box. Browsers also
   * close connections when the computer falls asleep.
   */
  isLost(connection: Connection) {
    const { offeredOn, peer } = connection;
    if (!this.#displayOf(connection)) return false;
    if (['closed', 'failed'].includes(peer.connectionState)) return true;
    // The offer has no answer yet, and wasn't sent over the present link to the box.
    return offeredOn !== this.socket.linkCount && peer.signalingState === 'have-local-offer';
  }

  #preferCodec(peer: RTCPeerConnection, codec: WebrtcCodec) {
    this.logger.info('using specified codec', { specifiedCodec: codec });
    const transceiver = peer.getTransceivers().find(({ sender }) => sender.track?.kind === 'video');
    if (!transceiver) throw new Error('missing videoTransceiver');
    const mimeType = `video/${codec.toUpperCase()}`;
    const codecs = RTCRtpReceiver.getCapabilities('video')?.codecs ?? [];
    const preferredCodecs = codecs.filter((candidate) => candidate.mimeType === mimeType);
    if (preferredCodecs.length === 0) throw new Error(`unable to use specified ${codec} codec, not available`);
    this.logger.info('preferred codecs', { preferredCodecs });
    transceiver.setCodecPreferences(preferredCodecs);
  }

  /** Returns the display that the connection is for, or null if the box doesn't list it. */
  #displayOf({ displayId }: Connection) {
    return displayId === undefined ? this.bridge.stream.sharedDisplay : this.socket.getVideoDisplay(displayId);
  }

  async #send(connection: Connection, data: object) {
    const display = this.#displayOf(connection);
    if (!display) throw new Error('display id missing');
    await this.socket.sendWebRTCMessage(display.id, data);
  }

  receive({ ice, sdp }: BoxMessage) {
    const connection = this.#answered;
    if (!connection || connection.peer.signalingState === 'closed') {
      return this.logger.warn('peer connection undefined');
    }
    if (ice && connection.stashed) {
      this.logger.info('remote description not set; stashing ice candidate');
      connection.stashed.push(ice);
    } else if (ice) void this.#addCandidate(connection, ice);
    if (sdp) void this.#applyAnswer(connection, sdp);
  }

  async #applyAnswer(connection: Connection, answer: string) {
    this.logger.info('pre-edit offer', { sdp: answer });
    const { localStreamResolution, stream } = this.bridge;
    const startBitrate = stream.getTargetQualityStartingAdaptiveBitrate(localStreamResolution ?? stream.resolution);
    const sdp = rewriteAnswer(answer, stream.targetVP8MaxQuantizationParameter, startBitrate);
    this.logger.info('post edit sdp', { postEditSdp: sdp });
    try {
      await connection.peer.setRemoteDescription({ sdp, type: 'answer' });
    } catch (error) {
      // Only log this error. The answer may belong to an earlier connection, because the box doesn't say to which
      // connection it answers.
      this.logger.error('error setting remote description', { error });
      return;
    }
    const stashed = connection.stashed ?? [];
    connection.stashed = null;
    if (stashed.length === 0) return this.logger.info('no stashed ice candidates');
    this.logger.info('unstashing ice candidates', { numIceCandidates: stashed.length });
    for (const ice of stashed) await this.#addCandidate(connection, ice);
  }

  async #addCandidate({ peer }: Connection, ice: IceMessage) {
    try {
      const candidate = readCandidate(ice);
      if (!candidate) return this.logger.info('ignoring candidate not using ipv4', { ice });
      this.logger.info('adding ice candidate', { candidate });
      await peer.addIceCandidate(candidate);
    } catch (error) {
      this.logger.warn('error processing ice candidate', { error, ice });
    }
  }
}
