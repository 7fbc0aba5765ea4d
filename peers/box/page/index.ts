import { existsSync, readFileSync } from 'node:fs';
import type { Server, ServerResponse } from 'node:http';
import { createRequire } from 'node:module';
import { setTimeout as wait } from 'node:timers/promises';
import { WebSocketServer, type WebSocket } from 'ws';
import { isOwn } from '../../visitors.ts';
import type { Room } from '../room.ts';

const FONT = '@fontsource-variable/atkinson-hyperlegible-next/files/atkinson-hyperlegible-next-latin-wght-normal.woff2';
const HEAD = 64;
/** A page in the background may need this time to take a picture of a film. */
const PATIENCE_MS = 2000;

const BOX = new URL('../', import.meta.url);
const TYPES: Record<string, string> = {
  css: 'text/css; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  mp3: 'audio/mpeg',
  svg: 'image/svg+xml',
};

/** One open display page. It gets the next picture when it has drawn the last, so a slow page shows no old pictures. */
class Viewer {
  #drawing = new Set<string>();
  #newer = new Set<string>();
  #photographed?: (picture?: string) => void;

  constructor(
    private room: Room,
    private socket: WebSocket,
  ) {
    socket.on('message', (message: Buffer) => this.#hear(message.toString()));
    for (const id of room.pictures.keys()) this.show(id);
  }

  /**
   * Sends the picture of a display. The message begins with 64 bytes of JSON (`id` and size), then holds the decoded
   * picture.
   */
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

  photograph(id: string) {
    const picture = new Promise<string | undefined>((resolve) => (this.#photographed = resolve));
    this.socket.send(JSON.stringify({ photograph: id }));
    return Promise.race([picture, wait(PATIENCE_MS, undefined, { ref: false })]);
  }

  /**
   * Takes a message of the page: the id of a picture that it has drawn, or a photograph of a film. An empty photograph
   * means that there is nothing to see.
   */
  #hear(message: string) {
    if (message.startsWith('data:')) this.#photographed?.(message.length > 'data:,'.length ? message : undefined);
    else this.#drawn(message);
  }

  #drawn(id: string) {
    this.#drawing.delete(id);
    if (this.#newer.delete(id)) this.show(id);
  }
}

/** A web page that shows what the displays of the room show. */
export class DisplayPage {
  #sockets = new WebSocketServer({ noServer: true });
  #viewers = new Map<WebSocket, Viewer>();

  constructor(
    private room: Room,
    private subjects: string[],
  ) {
    room.onChange = () => this.#viewers.forEach((_, socket) => socket.send(this.#state));
    room.onPicture = (id) => this.#viewers.forEach((viewer) => viewer.show(id));
    room.photograph = async (id) => {
      const pictures = await Promise.all([...this.#viewers.values()].map((viewer) => viewer.photograph(id)));
      return pictures.find(Boolean);
    };
  }

  attach(server: Server) {
    server.on('upgrade', (request, socket, head) => {
      // Other pages in the browser must not see what a class sees.
      if (!isOwn(request.headers)) return void socket.destroy();
      this.#sockets.handleUpgrade(request, socket, head, (viewer) => {
        viewer.on('close', () => this.#viewers.delete(viewer));
        viewer.send(this.#state);
        this.#viewers.set(viewer, new Viewer(this.room, viewer));
      });
    });
  }

  answer(path: string, response: ServerResponse) {
    const [content, type] = this.#find(path) ?? [];
    if (!content) return void response.writeHead(404).end();
    response.writeHead(200, { 'Content-Type': type }).end(content);
  }

  close() {
    for (const viewer of this.#viewers.keys()) viewer.terminate();
  }

  /**
   * Finds the file for a path. `/subjects.css` and `/subjects.js` join the `page.css` and `page.js` of all subjects.
   */
  #find(path: string): [content: Buffer | string, type: string] | undefined {
    if (path === '/') return [readFileSync(new URL('page/display.html', BOX)), 'text/html; charset=utf-8'];
    if (path === '/font.woff2') return [readFileSync(createRequire(import.meta.url).resolve(FONT)), 'font/woff2'];
    const having = (file: string) =>
      this.subjects.filter((name) => existsSync(new URL(`subjects/${name}/${file}`, BOX)));
    if (path === '/subjects.css') {
      const sheets = having('page.css').map((name) => readFileSync(new URL(`subjects/${name}/page.css`, BOX), 'utf8'));
      return [sheets.join('\n'), 'text/css; charset=utf-8'];
    }
    if (path === '/subjects.js') {
      const names = having('page.js');
      const imports = names.map((name, index) => `import s${index} from '/subjects/${name}/page.js';`);
      const list = names.map((name, index) => `{ name: '${name}', ...s${index} }`);
      return [`${imports.join('\n')}\nexport default [${list.join()}];`, 'text/javascript; charset=utf-8'];
    }
    const [, file = '', kind = ''] = /^\/((?:page|subjects\/[\w-]+)\/[\w-]+\.(\w+))$/.exec(path) ?? [];
    const [type, url] = [TYPES[kind], new URL(file, BOX)];
    return type && existsSync(url) ? [readFileSync(url), type] : undefined;
  }

  get #state() {
    const { fullState, isSplit, name, pictures, screens } = this.room;
    return JSON.stringify({ ...fullState, isSplit, name, pictures: [...pictures.keys()], screens });
  }
}
