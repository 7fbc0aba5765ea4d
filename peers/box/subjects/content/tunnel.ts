import { get, type IncomingMessage } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { createServer, type AddressInfo, type Server } from 'node:net';
import type { Duplex } from 'node:stream';
import { CipherContext } from 'werift';
import { createWebSocketStream, WebSocketServer } from 'ws';
import type { Film } from './film.ts';

/** The numbers by which TLS names SHA-256 and ECDSA. */
const SIGNATURE = { hash: 4, signature: 3 } as const;

/** The client has this time to open the connection for a request. */
const TIMEOUT_MS = 10_000;

/**
 * Fetches a film from a user's disk. The box can't connect to clients, so the client opens all connections: first one
 * over which the box numbers its requests, then one for each request.
 */
export class Tunnel {
  #server: Server;
  #connections = new Set<Duplex>();
  #control?: Duplex;
  #requests = 0;
  #waiting: ((connection: Duplex) => void)[] = [];

  private constructor(
    server: Server,
    private onReached: () => void,
  ) {
    this.#server = server;
  }

  /**
   * Opens a port for one client: for secure WebSockets if it runs in a browser, otherwise for plain TCP connections.
   */
  static async open(host: string, isForBrowser: boolean) {
    let reached = () => {};
    const isReached = new Promise<void>((resolve) => (reached = resolve));
    let server: Server = createServer();
    if (isForBrowser) {
      const { certPem: cert, keyPem: key } = await CipherContext.createSelfSignedCertificateWithKey(SIGNATURE);
      server = createSecureServer({ cert, key });
    }
    const tunnel = new Tunnel(server, reached);
    if (isForBrowser) {
      const sockets = new WebSocketServer({ server: server as ReturnType<typeof createSecureServer> });
      sockets.on('connection', (socket) => tunnel.#take(createWebSocketStream(socket)));
    } else server.on('connection', (socket) => tunnel.#take(socket));
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, host, resolve));
    return { isReached, tunnel };
  }

  get port() {
    return (this.#server.address() as AddressInfo).port;
  }

  film: Film = async (range) => {
    const connection = await this.#connect();
    const answer = await new Promise<IncomingMessage>((resolve, reject) => {
      const headers = range ? { Range: range } : {};
      get({ createConnection: () => connection, headers, host: 'film' }, resolve).on('error', reject);
    });
    // Close the connection when the answer isn't read any more: the client only closes it after it has sent everything.
    answer.on('close', () => connection.destroy());
    return { status: answer.statusCode ?? 0, headers: answer.headers as Record<string, string>, body: answer };
  };

  close() {
    for (const connection of this.#connections) connection.destroy();
    this.#server.close();
  }

  #take(connection: Duplex) {
    this.#connections.add(connection);
    connection.on('error', () => connection.destroy());
    connection.on('close', () => this.#connections.delete(connection));
    if (this.#control) return void this.#waiting.shift()?.(connection);
    this.#control = connection;
    // The client sends nothing over this connection. But Node only notices the end of a connection that is read.
    connection.resume();
    this.onReached();
  }

  #connect() {
    const number = Buffer.alloc(4);
    number.writeUInt32BE((this.#requests += 1));
    return new Promise<Duplex>((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('the client opened no connection')), TIMEOUT_MS);
      this.#waiting.push((connection) => {
        clearTimeout(timer);
        resolve(connection);
      });
      this.#control?.write(number);
    });
  }
}
