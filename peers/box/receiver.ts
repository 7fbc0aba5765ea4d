import wrtc from '@roamhq/wrtc';

const { RTCIceCandidate, RTCPeerConnection, nonstandard } = wrtc;

/** A decoded picture: its brightness plane first, then the two colour planes of half its size. */
export interface Frame {
  width: number;
  height: number;
  data: Uint8Array;
}

interface Ice {
  candidate?: string;
  sdpMLineIndex?: number;
}

interface Events {
  send: (message: object) => void;
  frame: (frame: Frame) => void;
}

/** The box's end of one stream: it answers the client's offer and decodes what arrives. */
export class Receiver {
  frames = 0;
  firstFrameAt?: number;
  lastFrame?: Frame;
  offer?: string;

  #peer = new RTCPeerConnection({ iceServers: [] });
  #sinks: { stop(): void }[] = [];
  #stashed: Ice[] | null = [];

  constructor(private events: Events) {
    this.#peer.onicecandidate = ({ candidate }) => {
      if (!candidate) return;
      events.send({ ice: { candidate: candidate.candidate, sdpMLineIndex: candidate.sdpMLineIndex } });
    };
    this.#peer.ontrack = ({ track }) => this.#watch(track);
  }

  async handle(data: { type?: string; sdp?: string; ice?: Ice }) {
    if (data.type === 'sdp' && data.sdp) await this.#answer(data.sdp);
    else if (data.type === 'ice' && data.ice) await this.#add(data.ice);
  }

  close() {
    for (const sink of this.#sinks) sink.stop();
    this.#peer.close();
  }

  async #answer(sdp: string) {
    this.offer = sdp;
    await this.#peer.setRemoteDescription({ type: 'offer', sdp });
    const answer = await this.#peer.createAnswer();
    await this.#peer.setLocalDescription(answer);
    this.events.send({ sdp: this.#peer.localDescription?.sdp });
    const stashed = this.#stashed ?? [];
    this.#stashed = null;
    for (const ice of stashed) await this.#add(ice);
  }

  /** Clients send candidates as they find them, some before their offer. */
  async #add(ice: Ice) {
    if (this.#stashed) this.#stashed.push(ice);
    // A browser hides its address behind a name that nobody here can look up; it finds the box by itself.
    else if (ice.candidate && !ice.candidate.includes('.local')) {
      await this.#peer.addIceCandidate(new RTCIceCandidate({ ...ice, sdpMLineIndex: ice.sdpMLineIndex ?? 0 }));
    }
  }

  #watch(track: MediaStreamTrack) {
    if (track.kind !== 'video') return;
    const sink = new nonstandard.RTCVideoSink(track);
    this.#sinks.push(sink);
    sink.onframe = ({ frame }: { frame: Frame }) => {
      this.frames += 1;
      this.firstFrameAt ??= performance.now();
      this.lastFrame = { width: frame.width, height: frame.height, data: new Uint8Array(frame.data) };
      this.events.frame(this.lastFrame);
    };
  }
}

/** The colour in the middle of a picture, as red, green and blue. */
export function colourOf({ data, height, width }: Frame) {
  const [x, y] = [width >> 1, height >> 1];
  const [halfWidth, halfHeight] = [(width + 1) >> 1, (height + 1) >> 1];
  const colour = (y >> 1) * halfWidth + (x >> 1);
  const size = width * height;
  const luma = 1.164 * ((data[y * width + x] ?? 0) - 16);
  const u = (data[size + colour] ?? 0) - 128;
  const v = (data[size + halfWidth * halfHeight + colour] ?? 0) - 128;
  const clamp = (value: number) => Math.round(Math.min(255, Math.max(0, value)));
  return [clamp(luma + 1.596 * v), clamp(luma - 0.392 * u - 0.813 * v), clamp(luma + 2.017 * u)] as const;
}
