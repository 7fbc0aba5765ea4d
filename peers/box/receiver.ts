import wrtc from '@roamhq/wrtc';
import { Decoder } from './decoder.ts';
import type { Frame } from './picture.ts';

const { RTCPeerConnection } = wrtc;
const SECOND_MS = 1000;
/** A stream from which neither a picture nor sound has come after this time has failed. */
const TIMEOUT_MS = 30 * SECOND_MS;

// The WebRTC library crashes when the process ends by itself, but not after `process.exit`. `setImmediate` lets other
// `beforeExit` listeners finish first.
process.once('beforeExit', () => setImmediate(() => process.once('beforeExit', () => process.exit())));

/** The line with the settings for sound. In an answer, it has the same number as in its offer. */
const SOUND = /^a=fmtp:.*useinbandfec.*$/m;

/** The lines of an offer that name addresses of the client. */
const CANDIDATES = /^a=candidate:.*\r\n/gm;

interface Ice {
  candidate?: string;
  sdpMLineIndex?: number;
}

/** Carries messages between the box and a client, beside the picture of a stream. */
export interface Channel {
  send(message: object): void;
  onMessage: (message: Record<string, unknown>) => void;
}

interface Events {
  send: (message: object) => void;
  frame: (frame: Frame) => void;
  /** Called when sound arrives in a stream that has no picture. */
  sound?: () => void;
  /** Called each second, for statistics. */
  second: () => void;
  /** Called when the connection has broken off, or couldn't be made. */
  lost?: () => void;
  channel?: (channel: Channel) => void;
  /** Answers for sound what the client has offered: in stereo, and at its bit rate. */
  takesMusic?: boolean;
  /** Simulates a firewall: neither side gets the candidates of the other side, so no stream arrives. */
  dropsCandidates?: boolean;
}

function channelOf(wire: RTCDataChannel): Channel {
  const channel: Channel = {
    onMessage: () => {},
    send: (message) => wire.readyState === 'open' && wire.send(JSON.stringify(message)),
  };
  wire.onmessage = ({ data }) => channel.onMessage(JSON.parse(String(data)) as Record<string, unknown>);
  return channel;
}

/** The box's end of one stream: it answers the client's offer and decodes what arrives. */
export class Receiver extends Decoder {
  offer?: string;

  #peer = new RTCPeerConnection({ iceServers: [] });
  #stashed: Ice[] | null = [];
  #clock: NodeJS.Timeout;
  #patience?: NodeJS.Timeout;

  constructor(private events: Events) {
    super();
    this.#peer.onicecandidate = ({ candidate }) => {
      if (!candidate || events.dropsCandidates) return;
      events.send({ ice: { candidate: candidate.candidate, sdpMLineIndex: candidate.sdpMLineIndex } });
    };
    this.#peer.ontrack = ({ track }) =>
      this.watch(
        track,
        (frame) => {
          clearTimeout(this.#patience);
          events.frame(frame);
        },
        () => {
          if (this.picture) return;
          clearTimeout(this.#patience);
          events.sound?.();
        },
      );
    this.#peer.ondatachannel = ({ channel }) => events.channel?.(channelOf(channel));
    this.#peer.onconnectionstatechange = () => this.#peer.connectionState === 'failed' && events.lost?.();
    this.#clock = setInterval(events.second, SECOND_MS);
  }

  async handle(data: { type?: string; sdp?: string; ice?: Ice }) {
    if (data.type === 'sdp' && data.sdp) await this.#answer(data.sdp);
    else if (data.type === 'ice' && data.ice) await this.#add(data.ice);
  }

  getStats() {
    return this.#peer.getStats();
  }

  close() {
    clearInterval(this.#clock);
    clearTimeout(this.#patience);
    this.stop();
    this.#peer.close();
  }

  async #answer(sdp: string) {
    this.offer = sdp;
    this.#patience = setTimeout(() => this.events.lost?.(), TIMEOUT_MS);
    const { dropsCandidates, takesMusic } = this.events;
    await this.#peer.setRemoteDescription({ type: 'offer', sdp: dropsCandidates ? sdp.replace(CANDIDATES, '') : sdp });
    const answer = await this.#peer.createAnswer();
    const [music] = (takesMusic && SOUND.exec(sdp)) || [];
    if (music) answer.sdp = answer.sdp?.replace(SOUND, music);
    await this.#peer.setLocalDescription(answer);
    // Don't read `localDescription` here: the library still adds candidates to it in another thread, and would sometimes
    // crash. The client gets each candidate in a message of its own.
    this.events.send({ sdp: answer.sdp });
    const stashed = this.#stashed ?? [];
    this.#stashed = null;
    for (const ice of stashed) await this.#add(ice);
  }

  /** Adds a candidate of the client. A candidate that comes before the offer is kept until the offer is there. */
  async #add(ice: Ice) {
    if (this.events.dropsCandidates) return;
    if (this.#stashed) this.#stashed.push(ice);
    // Skip `.local` names: browsers hide their address behind them, and they can't be looked up here. The browser
    // reaches the box without them.
    else if (ice.candidate && !ice.candidate.includes('.local')) {
      const candidate = { candidate: ice.candidate, sdpMLineIndex: ice.sdpMLineIndex ?? 0 };
      // One bad candidate must not end the stream: there are others.
      await this.#peer.addIceCandidate(candidate).catch(() => {});
    }
  }
}
