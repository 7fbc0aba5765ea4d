/** Opens the port through which the browser extension controls the client. Only this computer's programs reach it. */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { WebSocketServer, type WebSocket } from 'ws';
import type { ExtensionEvent, ExtensionOrigins, HostApi } from './api.ts';

/** Path and port are fixed in the extension. */
const PATH = '/extension';
const PORT = Number(process.env.DURU_EXTENSION_PORT ?? 12_804);
/** A longer message from the browser extension ends its connection. */
const LARGEST_MESSAGE_BYTES = 10_000_000;

const EXTENSION = /^(chrome|moz|safari-web)-extension:\/\/[\w-]+$/i;

type Tell = (event: ExtensionEvent) => void;

class ExtensionServer extends WebSocketServer {
  origins: ExtensionOrigins;
  #tell: Tell;

  constructor(origins: ExtensionOrigins, tell: Tell) {
    super({ host: '127.0.0.1', port: PORT, path: PATH, maxPayload: LARGEST_MESSAGE_BYTES });
    this.origins = origins;
    this.#tell = tell;
  }

  /** Every web page can try to connect. The browser adds the page's true origin to the request, so check that. */
  override shouldHandle(request: IncomingMessage) {
    if (!super.shouldHandle(request)) return false;
    const { origin = '' } = request.headers;
    const { allowed, anyExtension } = this.origins;
    if (allowed.includes(origin) || (anyExtension && EXTENSION.test(origin))) return true;
    this.#tell({ refused: origin });
    return false;
  }
}

export function createExtension(tell: Tell) {
  const sockets = new Map<string, WebSocket>();
  let server: ExtensionServer | undefined;

  async function close() {
    const old = server;
    server = undefined;
    if (!old) return;
    // Closing the server doesn't end the connections that are open, so end them here.
    for (const socket of sockets.values()) socket.terminate();
    sockets.clear();
    await new Promise((resolve) => old.close(resolve));
  }

  function follow(socket: WebSocket, { headers, socket: { remoteAddress, remotePort } }: IncomingMessage) {
    const id = randomUUID();
    sockets.set(id, socket);
    socket.on('message', (data: Buffer) => tell({ id, text: data.toString() }));
    socket.on('error', ({ message }) => tell({ id, error: message }));
    socket.on('close', (code, reason) => {
      sockets.delete(id);
      tell({ id, closed: { code, reason: reason.toString() } });
    });
    tell({ id, connected: { origin: headers.origin, address: remoteAddress, port: remotePort } });
  }

  async function open(origins: ExtensionOrigins) {
    await close();
    const opened = new ExtensionServer(origins, tell);
    opened.on('connection', follow);
    try {
      await new Promise<void>((resolve, reject) => opened.once('listening', resolve).once('error', reject));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return false;
      throw error;
    }
    opened.on('error', ({ message }) => tell({ failed: message }));
    server = opened;
    return true;
  }

  // After a reload, the page may call `open` while its earlier call still runs. Open the servers for the browser
  // extension one after the other, because they need the same port.
  let opening: Promise<unknown> = Promise.resolve();

  const extension: HostApi['extension'] = {
    open(origins) {
      const next = opening.catch(() => {}).then(() => open(origins));
      opening = next;
      return next;
    },
    async allow(origins) {
      if (server) server.origins = origins;
    },
    async send(text, id) {
      sockets.get(id)?.send(text);
    },
  };
  return { extension, close };
}
