import { randomUUID } from 'node:crypto';
import { createRequire } from 'node:module';
import { setTimeout as wait } from 'node:timers/promises';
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
const HEARD = [
  'disconnect',
  'kicked',
  'start_stream',
  'state',
  'stop_stream',
  'stream_stats',
  'webrtc_receive_message',
];

/** Waits until `look` returns something. */
export async function until<Value>(look: () => Value | undefined | null | false): Promise<Value> {
  for (const end = Date.now() + 5000; Date.now() < end; await wait(10)) {
    const value = look();
    if (value) return value;
  }
  throw new Error(`It never came: ${look.toString()}`);
}

/** A minimal client for tests: it enters the room, sends requests, listens, and streams a picture of one colour. */
export class Client {
  id = randomUUID();
  /** The names of the messages that this client has heard, in order. Replies end with a question mark. */
  heard: string[] = [];
  state: Fields = {};

  #socket: Socket;
  #asked = new Set<string>();
  #replies = new Map<string, any>();
  #last = new Map<string, any>();
  #end?: () => void;

  constructor(
    box: Box,
    private email: string,
  ) {
    this.#socket = io(box.url, { forceNew: true, reconnectionDelay: 50, transports: ['polling'] });
    for (const name of HEARD) this.#socket.on(name, (record) => this.#hear(name, record));
  }

  async enter(more: Fields = {}): Promise<any> {
    return this.ask('handshake', {
      email: this.email,
      features: ['quadrants'],
      platform: 'browser',
      room_code: '',
      session_id: this.id,
      stream: 'webrtc',
      token: 'secret',
      ...more,
    });
  }

  async ask(name: string, data: object = {}): Promise<any> {
    const request_id = randomUUID();
    if (!this.#asked.has(name)) {
      this.#asked.add(name);
      this.#socket.on(name, (reply) => {
        this.heard.push(`${name}?`);
        this.#replies.set(reply.request_id, reply);
      });
    }
    this.#socket.emit(name, { request_id, ...data });
    return until(() => this.#replies.get(request_id));
  }

  /** Waits for the next message with this name. */
  async next(name: string): Promise<any> {
    this.#last.delete(name);
    return until(() => this.#last.get(name));
  }

  last(name: string) {
    return this.#last.get(name);
  }

  get displays() {
    return (this.state.display_list ?? []) as { id: string; screens: number[]; data: Fields }[];
  }

  /** Begins to stream a picture of one colour to a display. The stream ends with `stop_stream` or `close`. */
  async stream(display_id: string, [red, green, blue]: number[], width = 1280, height = 720) {
    const peer = new RTCPeerConnection({ iceServers: [] });
    const source = new nonstandard.RTCVideoSource({ isScreencast: true });
    const track = source.createTrack();
    peer.addTrack(track);
    const rgba = new Uint8Array(width * height * 4);
    for (let at = 0; at < rgba.length; at += 4) rgba.set([red ?? 0, green ?? 0, blue ?? 0, 255], at);
    const frame = { width, height, data: new Uint8Array(width * height * 1.5) };
    nonstandard.rgbaToI420({ width, height, data: rgba }, frame);
    const painting = setInterval(() => source.onFrame(frame), 33);
    this.#end = () => {
      clearInterval(painting);
      track.stop();
      peer.close();
    };

    const send = (data: object) => this.ask('webrtc_message', { data, display_id });
    this.#socket.on('webrtc_receive_message', ({ ice, sdp }) => {
      if (ice) void peer.addIceCandidate(ice);
      if (sdp) void peer.setRemoteDescription({ sdp, type: 'answer' });
    });
    peer.onicecandidate = ({ candidate }) =>
      void send({ type: 'ice', ice: { candidate: candidate?.candidate ?? '', sdpMLineIndex: 0 } });
    const offer = await peer.createOffer();
    await peer.setLocalDescription(offer);
    await send({ type: 'sdp', sdp: offer.sdp });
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
  }
}
