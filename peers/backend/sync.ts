import type { Server } from 'node:http';
import { Server as SocketServer } from 'socket.io';
import type { State } from './state.ts';

/** The link over which clients hear that something has changed. */
export class SyncLink {
  #server: SocketServer;

  constructor(http: Server, state: State) {
    this.#server = new SocketServer(http, {
      path: '/sync/client/v1/live',
      cors: { origin: true },
    });
    this.#server.use((socket, next) => {
      const { authToken, clientId } = socket.handshake.auth as Record<string, string>;
      const known = state.data.clients.some(({ id, auth_token }) => id === clientId && auth_token === authToken);
      next(known ? undefined : new Error('authentication_failed'));
    });
  }

  /** Settles with the number of clients that have acknowledged it. */
  async push(type: string, payload?: object) {
    const sockets = await this.#server.fetchSockets();
    const received = sockets.map((socket) => socket.timeout(2000).emitWithAck('sync', { type, payload }));
    return (await Promise.allSettled(received)).filter(({ status }) => status === 'fulfilled').length;
  }

  askForNewTokens() {
    this.#server.emit('refresh_token');
  }

  async connections() {
    return (await this.#server.fetchSockets()).length;
  }

  async close() {
    this.#server.disconnectSockets(true);
    await this.#server.close();
  }
}
