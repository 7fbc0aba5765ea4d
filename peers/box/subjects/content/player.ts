import { Receiver, type Channel } from '../../receiver.ts';
import type { Room } from '../../room.ts';
import type { Display, Fields } from '../../types.ts';
import { showPicture } from '../streams/streams.ts';
import { durationOf, fetchLink, type Film } from './film.ts';
import { Playhead } from './playhead.ts';
import type { Queue } from './queue.ts';
import { Tunnel } from './tunnel.ts';

/**
 * How the box gets a film from the user's disk when the client runs in a browser. With "websockets", the browser must
 * be told to accept the box's self-made certificate.
 */
type Way = 'webrtc' | 'websockets';

/** How the box gets films from the disks of this room's users. */
export interface LocalVideos {
  way: Way;
  /** The port to which clients bring their films, in place of the one that is open. */
  wrongPort?: number;
}

/** Plays the queue of one display. */
export class Player {
  /** Reads the current film. Undefined when the client streams the film, or before it is loaded. */
  film?: Film;
  subtitles?: string;

  #isReady = false;
  #duration?: number;
  #channel?: Channel;
  #head = new Playhead(() => this.#ended());
  /** Functions that are called when another item replaces the current one, and when the display ends. */
  #endings: (() => void)[] = [];
  /** Replaced for each new item. Tasks that began for an earlier item notice this, and stop. */
  #turn = {};

  constructor(
    private room: Room,
    private display: Display,
    readonly queue: Queue,
    private localVideos: LocalVideos,
  ) {
    // Clients must get the current position whenever the displays are pushed, so compute it each time.
    Object.defineProperty(display.data, 'position', { enumerable: true, get: () => this.position });
    this.#begin();
  }

  get position() {
    return this.#head.seconds;
  }

  get current() {
    return this.queue.current;
  }

  close() {
    this.#turn = {};
    this.#head.move(0, false);
    for (const end of this.#endings.splice(0)) end();
  }

  describe(): Fields {
    const { current } = this;
    const isPicture = current.type === 'image';
    const isReady = isPicture ? Boolean(current.url) : this.#isReady;
    return {
      ...this.queue.describe(),
      buffering: !isReady,
      duration: this.#duration ?? 0,
      has_audio: !isPicture,
      has_subtitles: this.subtitles !== undefined,
      local_video_type: current.type === 'local' ? this.#wayOf(this.display.client.id) : undefined,
      playing: this.#head.isMoving,
      ready: isReady,
      seekable: !isPicture,
      // When true, the display page draws the pictures of a stream instead of loading the film.
      streams: this.#channel !== undefined,
    };
  }

  refresh() {
    this.room.change(this.display, this.describe());
  }

  // Steering

  /** Makes the item at this position of the queue the current one. The caller then calls `load`. */
  turnTo(position: number) {
    this.queue.select(position);
    this.#begin();
    this.refresh();
  }

  play(isPlaying: boolean) {
    const isOver = this.#duration !== undefined && this.position >= this.#duration;
    this.#channel?.send({ type: isPlaying ? 'video_play' : 'video_pause' });
    this.#move(isPlaying && isOver ? 0 : this.position, isPlaying);
  }

  seek(position: number) {
    this.#channel?.send({ type: 'video_seek', position });
    this.#move(position, this.#head.isMoving);
  }

  // The current item

  #begin() {
    this.close();
    this.film = undefined;
    this.subtitles = undefined;
    this.#channel = undefined;
    this.#duration = undefined;
    this.#isReady = false;
  }

  async load() {
    const turn = this.#turn;
    const { current } = this;
    if (current.type === 'image') return;
    try {
      const film = current.type === 'url' ? this.#link() : await this.#local();
      if (!film || turn !== this.#turn) return;
      const [duration, subtitles] = await Promise.all([durationOf(film), this.#findSubtitles()]);
      if (turn !== this.#turn) return;
      Object.assign(this, { film, subtitles });
      this.#duration = duration;
      this.#isReady = true;
      this.#move(0, true);
    } catch (error) {
      if (turn !== this.#turn) return;
      console.warn(`${this.room.name} can't play "${current.title}": ${(error as Error).message}`);
      this.#fail();
    }
  }

  /** Skips an item that can't be played. If it is the last one, the display ends. */
  #fail() {
    const { display, queue, room } = this;
    room.tell(display.client.id, 'notice', { topic: 'video_error' });
    if (queue.hasNext) return this.#ended();
    room.remove(display);
    room.pushDisplays();
  }

  #link(): Film {
    const { headers, url } = this.current;
    return (range) => fetchLink(url, headers, range);
  }

  /** Looks for subtitles beside the film: a `.vtt` file with the same name. */
  async #findSubtitles() {
    const { headers, type, url } = this.current;
    const address = url.replace(/\.\w+$/, '.vtt');
    if (type !== 'url' || address === url) return undefined;
    const { body, headers: found, status } = await fetchLink(address, headers);
    if (status !== 200 || !found['content-type']?.startsWith('text/vtt')) return void body.destroy();
    return (await body.toArray()).join('');
  }

  #wayOf(deviceId: string) {
    return this.room.devices.get(deviceId)?.features.includes('local_video_tcp') ? 'tcp' : this.localVideos.way;
  }

  /** Asks the client for a film from the user's disk. Returns undefined when the client streams the film. */
  async #local() {
    const turn = this.#turn;
    const { client, id } = this.display;
    const { room } = this;
    const ask = (more?: object) =>
      room.tell(client.id, 'start_stream', { overridden_stream: 'local', display_id: id, ...more });
    const way = this.#wayOf(client.id);
    if (way === 'webrtc') {
      this.#receive();
      ask();
      return undefined;
    }
    const { isReached, tunnel } = await Tunnel.open(new URL(room.url).hostname, way === 'websockets');
    if (turn !== this.#turn) return void tunnel.close();
    this.#endings.push(() => tunnel.close());
    ask({ video_proxy_port: this.localVideos.wrongPort ?? tunnel.port });
    await isReached;
    return tunnel.film;
  }

  #receive() {
    const { display, room } = this;
    const begin = () => {
      if (this.#isReady || !this.#channel) return;
      this.#isReady = true;
      this.#move(this.position, true);
    };
    const receiver = new Receiver({
      send: (message) => room.tell(display.client.id, 'webrtc_receive_message', message),
      frame: (frame) => {
        begin();
        showPicture(room, display, frame);
      },
      sound: begin,
      second: () => {},
      lost: () => this.#fail(),
      channel: (channel) => {
        this.#channel = channel;
        channel.onMessage = (message) => this.#hear(message);
      },
    });
    room.receivers.set(display.id, receiver);
    this.#endings.push(() => {
      receiver.close();
      room.receivers.delete(display.id);
      room.pictures.delete(display.id);
    });
  }

  /** Takes a message of the client about the film that it streams. */
  #hear({ duration, position, type }: Fields) {
    if (type === 'eos') return this.#ended();
    if (type !== 'meta') return;
    if (typeof duration === 'number') this.#duration = duration;
    if (typeof position === 'number') this.#move(position, this.#head.isMoving);
  }

  #ended() {
    if (!this.queue.hasNext) return this.#move(this.#duration ?? 0, false);
    this.turnTo(this.queue.position + 1);
    void this.load();
  }

  #move(position: number, isMoving: boolean) {
    // Leave out the duration of a stream: the client tells when it has ended.
    this.#head.move(position, isMoving, this.#channel ? undefined : this.#duration);
    this.refresh();
  }
}
