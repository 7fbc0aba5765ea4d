import type { Plugins } from '../../../../shells/phone/plugins.ts';
import { objectP, numberP, optionalP, stringP } from '../../../lib/validation/index.ts';
import { NETWORK_STATS_INTERVAL } from '../../../services/stream/index.ts';
import { readCandidate, type IceMessage } from './candidates.ts';
import type WebrtcBridge from './index.gts';
import { rewriteAnswer } from './sdp.ts';

type Plugin = Plugins['screensharewebrtc'];

const eventP = objectP({
  type: stringP,
  candidate: optionalP(stringP),
  logDir: optionalP(stringP),
  message: optionalP(stringP),
  sdp: optionalP(stringP),
  sdpMLineIndex: optionalP(numberP),
});

/**
 * Shares a phone's screen. A plugin captures and sends it, because pages can't. This class carries the messages between
 * the plugin and the box.
 */
export class PhoneShare {
  /**
   * The ICE candidates (network addresses) that the box has sent before its answer. They wait here until the answer is
   * set. Then this is null.
   */
  #stashed: IceMessage[] | null = [];

  constructor(
    private bridge: WebrtcBridge,
    private plugin: Plugin,
    /** Is called when the share has ended, or could not begin. */
    private ended: (error?: unknown) => void,
  ) {}

  start(iceServers: RTCIceServer[]) {
    const { logger, platform, socket, stream } = this.bridge;
    const { room } = socket;
    this.plugin.startScreenShare(
      this.#handleEvent,
      (error) => {
        logger.error('error while starting', { error });
        this.ended(error);
      },
      stream.targetWidth ?? 0,
      stream.targetHeight ?? 0,
      stream.targetFrameRate ?? 0,
      stream.webrtcCodec ?? 'vp8',
      socket.hasStreamNetworkStatsWebRTCDataChannelFeature ? NETWORK_STATS_INTERVAL / 1000 : -1,
      JSON.stringify(iceServers),
      stream.streamRoomName ?? '',
      room ? platform.makeRoomLink(room) : '',
    );
  }

  stop() {
    this.plugin.stopScreenShare();
  }

  receive({ ice, sdp }: { ice?: IceMessage | null; sdp?: string | null }) {
    if (ice && this.#stashed) this.#stashed.push(ice);
    else if (ice) this.#addCandidate(ice);
    if (sdp) this.#applyAnswer(sdp);
  }

  #applyAnswer(answer: string) {
    const { logger, stream } = this.bridge;
    const startBitrate = stream.getTargetQualityStartingAdaptiveBitrate(stream.resolution);
    this.plugin.setRemoteDescription(
      () => {
        const stashed = this.#stashed ?? [];
        this.#stashed = null;
        for (const ice of stashed) this.#addCandidate(ice);
      },
      (error) => logger.error('error setting remote description', { error }),
      rewriteAnswer(answer, stream.targetVP8MaxQuantizationParameter, startBitrate),
    );
  }

  #addCandidate(ice: IceMessage) {
    const { logger } = this.bridge;
    const refused = (error: unknown) => logger.warn('error processing ice candidate', { error, ice });
    try {
      const read = readCandidate(ice);
      if (!read) return logger.info('ignoring candidate not using ipv4', { ice });
      this.plugin.processIceCandidate(() => {}, refused, read.candidate, read.sdpMLineIndex ?? 0);
    } catch (error) {
      refused(error);
    }
  }

  #send(message: object) {
    const { logger, socket, stream } = this.bridge;
    const { sharedDisplay } = stream;
    if (!sharedDisplay) return;
    socket
      .sendWebRTCMessage(sharedDisplay.id, message)
      .catch((error: unknown) => logger.warn('failed to tell the box', { error }));
  }

  #handleEvent = (event: unknown) => {
    const { bridge } = this;
    const { logger } = bridge;
    const parsed = eventP(event);
    if (!parsed.success) return logger.warn('the plugin says something unknown', { event });
    const { candidate = '', logDir, message, sdp, sdpMLineIndex = 0, type } = parsed.value;
    switch (type) {
      case 'ice':
        return this.#send({ type, ice: { candidate, sdpMLineIndex } });
      case 'sdp':
        return this.#send({ type, sdp });
      case 'starting':
        void bridge.storage.write('webrtc_native_log_dir', logDir ?? undefined);
        return logger.info('starting', { nativeLogDir: logDir });
      case 'stopped':
        logger.info('stopped');
        return this.ended();
      case 'log-error':
        return logger.error(message ?? '');
      default:
        return logger.info(message ?? type);
    }
  };
}
