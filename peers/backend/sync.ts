import type { Server } from 'node:http';
import { Server as SocketServer } from 'socket.io';
import type { RequestLog } from './log.ts';
import type { State } from './state.ts';

const PATH = 'sync/client/v1/live';

/** The link over which clients hear that something has changed. */
export class SyncLink {
  #server: SocketServer;

  constructor(http: Server, state: State, log: RequestLog) {
    this.#server = new SocketServer(http, {
      path: `/${PATH}`,
      cors: { origin: true },
    });
    this.#server.use((socket, next) => {
      const { authToken, clientId } = socket.handshake.auth as Record<string, string>;
      const known = state.data.clients.find(({ id, auth_token }) => id === clientId && auth_token === authToken);
      socket.data = { organisation: known?.organisation_id };
      const { headers, auth: body } = socket.handshake;
      log.add({ method: 'GET', path: PATH, query: {}, headers, body, status: known ? 101 : 401 });
      next(known ? undefined : new Error('authentication_failed'));
    });
  }

  /** Tells one organisation's clients, or all. Settles with the number of those that have acknowledged it. */
  async push(type: string, payload?: object, organisation?: string) {
    const all = await this.#server.fetchSockets();
    const sockets = all.filter(({ data }) => organisation === undefined || data.organisation === organisation);
    const received = sockets.map((socket) => socket.timeout(2000).emitWithAck('sync', { type, payload }));
    return (await Promise.allSettled(received)).filter(({ status }) => status === 'fulfilled').length;
  }

  askForNewTokens() {
    this.#server.emit('refresh_token');
  }

  async connections() {
    return (await this.#server.fetchSockets()).length;
  }

  /** As when the network fails for a moment. */
  drop() {
    this.#server.disconnectSockets(true);
  }

  async close() {
    this.drop();
    await this.#server.close();
  }
}
