import { readFileSync } from 'node:fs';
import type { Server, ServerResponse } from 'node:http';
import { createRequire } from 'node:module';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Room } from '../room.ts';
import { isForeign } from '../web.ts';

const FONT = '@fontsource-variable/atkinson-hyperlegible-next/files/atkinson-hyperlegible-next-latin-wght-normal.woff2';
const HEAD = 64;

const FILES: Record<string, [file: string | URL, type: string]> = {
  '/': [new URL('display.html', import.meta.url), 'text/html; charset=utf-8'],
  '/display.css': [new URL('display.css', import.meta.url), 'text/css; charset=utf-8'],
  '/display.js': [new URL('display.js', import.meta.url), 'text/javascript; charset=utf-8'],
  '/font.woff2': [createRequire(import.meta.url).resolve(FONT), 'font/woff2'],
};

/** Somebody who looks at the displays. Each picture goes out when the one before has been drawn, so none is late. */
class Viewer {
  #drawing = new Set<string>();
  #newer = new Set<string>();

  constructor(
    private room: Room,
    private socket: WebSocket,
  ) {
    socket.on('message', (id: Buffer) => this.#drawn(id.toString()));
    for (const id of room.pictures.keys()) this.show(id);
  }

  /** Its head tells the display and the size; then comes the picture as the decoder gave it. */
  show(id: string) {
    const picture = this.room.pictures.get(id);
    const isHidden = this.room.displays.some((display) => display.id === id && display.data.hidden);
    if (!picture || isHidden) return;
    if (this.#drawing.has(id)) return void this.#newer.add(id);
    const { data, height, width } = picture;
    this.#drawing.add(id);
    this.socket.send(JSON.stringify({ height, id, width }).padEnd(HEAD), { binary: true, fin: false });
    this.socket.send(data, { binary: true, fin: true });
  }

  #drawn(id: string) {
    this.#drawing.delete(id);
    if (this.#newer.delete(id)) this.show(id);
  }
}

/** The room's displays, for whoever wants to see them without being in the room. */
export class DisplayPage {
  #sockets = new WebSocketServer({ noServer: true });
  #viewers = new Map<WebSocket, Viewer>();

  constructor(private room: Room) {
    room.onChange = () => this.#viewers.forEach((_, socket) => socket.send(this.#state));
    room.onPicture = (id) => this.#viewers.forEach((viewer) => viewer.show(id));
  }

  attach(server: Server) {
    server.on('upgrade', (request, socket, head) => {
      // What a class looks at is nothing for the other pages in somebody's browser.
      if (isForeign(request)) return void socket.destroy();
      this.#sockets.handleUpgrade(request, socket, head, (viewer) => {
        viewer.on('close', () => this.#viewers.delete(viewer));
        viewer.send(this.#state);
        this.#viewers.set(viewer, new Viewer(this.room, viewer));
      });
    });
  }

  answer(path: string, response: ServerResponse) {
    const [file, type] = FILES[path] ?? [];
    if (!file) return void response.writeHead(404).end();
    response.writeHead(200, { 'Content-Type': type });
    response.end(readFileSync(file));
  }

  close() {
    for (const viewer of this.#viewers.keys()) viewer.terminate();
  }

  get #state() {
    const { displays, isSplit, name, screens, state, timer } = this.room;
    const { message, room_code } = state;
    return JSON.stringify({ displays, isSplit, message, name, room_code, screens, timer: timer.record });
  }
}
