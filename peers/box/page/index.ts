import { readFileSync } from 'node:fs';
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { WebSocketServer } from 'ws';
import type { Frame } from '../receiver.ts';
import type { Room } from '../room.ts';
import type { Display } from '../types.ts';

const FILES: Record<string, [file: string, type: string]> = {
  '/': ['display.html', 'text/html'],
  '/display.js': ['display.js', 'text/javascript'],
};
/** More pictures than the page has taken would only make it late. */
const MOST_WAITING = 8_000_000;

/** The room's displays, for whoever wants to see them without being in the room. */
export class DisplayPage {
  #viewers = new WebSocketServer({ noServer: true });

  constructor(private room: Room) {
    room.onChange = () => this.#send(this.#state);
    room.onFrame = (display, frame) => this.#show(display, frame);
  }

  attach(server: Server) {
    server.on('upgrade', (request, socket, head) => {
      this.#viewers.handleUpgrade(request, socket, head, (viewer) => viewer.send(this.#state));
    });
  }

  answer = ({ url = '/' }: IncomingMessage, response: ServerResponse) => {
    const [file, type] = FILES[url] ?? [];
    if (!file) return void response.writeHead(404).end();
    response.writeHead(200, { 'Content-Type': `${type}; charset=utf-8` });
    response.end(readFileSync(new URL(file, import.meta.url)));
  };

  close() {
    for (const viewer of this.#viewers.clients) viewer.terminate();
    this.#viewers.close();
  }

  get #state() {
    const { displays, name, positions, screens, state, timer } = this.room;
    const { message, room_code } = state;
    return JSON.stringify({ displays, message, name, positions, room_code, screens, timer: timer.record });
  }

  /** The display's name, the picture's size, and the picture as the decoder gave it. */
  #show({ id }: Display, { data, height, width }: Frame) {
    if (this.#viewers.clients.size === 0) return;
    const head = Buffer.from(JSON.stringify({ height, id, width }).padEnd(64));
    this.#send(Buffer.concat([head, data]));
  }

  #send(message: string | Buffer) {
    for (const viewer of this.#viewers.clients) {
      if (typeof message === 'string' || viewer.bufferedAmount < MOST_WAITING) viewer.send(message);
    }
  }
}
