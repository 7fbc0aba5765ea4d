import { randomUUID } from 'node:crypto';
import { createRequire } from 'node:module';
import wrtc from '@roamhq/wrtc';
import type { Box } from '../index.ts';
import type { Fields } from '../types.ts';

interface Socket {
  on(name: string, handler: (record: any) => void): void;
  emit(name: string, record: object): void;
  close(): void;
}

const io = createRequire(import.meta.url)('socket.io-client-2') as (url: string, options: object) => Socket;
const { RTCPeerConnection, nonstandard } = wrtc;
const HEARD = ['state', 'start_stream', 'stop_stream', 'webrtc_receive_message', 'notice', 'kicked', 'stream_stats'];

/** The least that a client is: it enters, asks, listens and sends a picture of one colour. */
export class Client {
  id = randomUUID();
  /** All that the box has said, in order; a reply has a question mark. */
  heard: string[] = [];
  state: Fields = {};

  #socket: Socket;
  #replies = new Map<string, (reply: any) => void>();
  #waiting: (() => void)[] = [];
  #last = new Map<string, any>();
  #end?: () => void;

  constructor(
    box: Box,
    private email: string,
  ) {
    this.#socket = io(box.url, { forceNew: true, transports: ['polling'] });
    for (const name of HEARD) this.#socket.on(name, (record) => this.#hear(name, record));
  }

  async enter(more: Fields = {}): Promise<any> {
    return this.ask('handshake', {
      email: this.email,
      features: ['quadrants'],
      platform: 'browser',
      room_code: '',
      session_id: this.id,
      ...more,
    });
  }

  ask(name: string, data: object = {}): Promise<any> {
    const request_id = randomUUID();
    if (!this.#replies.has(name)) {
      this.#replies.set(name, () => {});
      this.#socket.on(name, (reply) => {
        this.heard.push(`${name}?`);
        this.#replies.get(reply.request_id)?.(reply);
      });
    }
    this.#socket.emit(name, { request_id, ...data });
    return new Promise((resolve) => this.#replies.set(request_id, resolve));
  }

  /** Waits until something holds, looking again after each message. */
  async until<Value>(test: () => Value): Promise<NonNullable<Value>> {
    for (;;) {
      const value = test();
      if (value) return value;
      await new Promise<void>((resolve) => this.#waiting.push(resolve));
    }
  }

  last(name: string) {
    return this.#last.get(name);
  }

  get displays() {
    return (this.state.display_list ?? []) as { id: string; screens: number[]; data: Fields }[];
  }

  /** Streams to a display until the box says stop. */
  async stream(display_id: string, [red, green, blue]: number[], width = 1280, height = 720) {
    const peer = new RTCPeerConnection({ iceServers: [] });
    const source = new nonstandard.RTCVideoSource({ isScreencast: true });
    peer.addTrack(source.createTrack());
    const rgba = new Uint8Array(width * height * 4);
    for (let at = 0; at < rgba.length; at += 4) rgba.set([red ?? 0, green ?? 0, blue ?? 0, 255], at);
    const frame = { width, height, data: new Uint8Array(width * height * 1.5) };
    nonstandard.rgbaToI420({ width, height, data: rgba }, frame);
    const painting = setInterval(() => source.onFrame(frame), 33);
    this.#end = () => {
      clearInterval(painting);
      peer.close();
    };

    const send = (data: object) => this.ask('webrtc_message', { data, display_id });
    this.#socket.on('webrtc_receive_message', ({ ice, sdp }) => {
      if (ice) void peer.addIceCandidate(ice);
      if (sdp) void peer.setRemoteDescription({ sdp, type: 'answer' });
    });
    peer.onicecandidate = ({ candidate }) =>
      void send({ type: 'ice', ice: { candidate: candidate?.candidate ?? '', sdpMLineIndex: 0 } });
    await peer.setLocalDescription(await peer.createOffer());
    await send({ type: 'sdp', sdp: peer.localDescription?.sdp });
  }

  close() {
    this.#end?.();
    this.#socket.close();
  }

  #hear(name: string, record: any) {
    const keys = name === 'state' ? `state ${Object.keys(record).join()}` : name;
    this.heard.push(keys);
    this.#last.set(name, record);
    if (name === 'state') Object.assign(this.state, record);
    if (name === 'stop_stream') this.#end?.();
    this.#waiting.splice(0).forEach((look) => look());
  }
}
