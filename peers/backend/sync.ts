import { Server as SocketServer } from 'socket.io';
import { isNear } from '../visitors.ts';
import type { Backend } from './index.ts';
import type { Client } from './subjects/clients.ts';

const PATH = 'sync/client/v1/live';

type Push = (type: string, payload?: object) => void;

const TIMEOUT_MS = 2000;

/** The link over which clients hear that something has changed. */
export class SyncLink {
  #server: SocketServer;

  constructor({ faults, http, log, state }: Backend, onLink: (client: Client, push: Push) => void) {
    this.#server = new SocketServer(http, {
      path: `/${PATH}`,
      cors: { origin: true },
      allowRequest: ({ headers }, answer) => {
        // The fault "UPGRADE" is a filter that lets no WebSocket pass.
        const fault = headers.upgrade ? faults.apply('UPGRADE', PATH) : Promise.resolve();
        void fault.then(
          () => answer(null, isNear(headers)),
          () => answer(null, false),
        );
      },
    });
    this.#server.use((socket, next) => {
      const { authToken, clientId } = socket.handshake.auth as Record<string, string>;
      const client = state.data.clients.find(({ id, auth_token }) => id === clientId && auth_token === authToken);
      socket.data = { client, organisation: client?.organisation_id };
      const { headers, auth: body } = socket.handshake;
      log.add({ method: 'GET', path: PATH, query: {}, headers, body, status: client ? 101 : 401 });
      next(client ? undefined : new Error('authentication_failed'));
    });
    this.#server.on('connection', (socket) => {
      const { client } = socket.data as { client: Client };
      // Ignore a missing acknowledgement: the client has closed the link. It gets the message again over its next link.
      onLink(
        client,
        (type, payload) =>
          void socket
            .timeout(TIMEOUT_MS)
            .emitWithAck('sync', { type, payload })
            .catch(() => {}),
      );
    });
  }

  /** Sends a message to the clients of one organisation, or to all clients. Returns how many have acknowledged it. */
  async push(type: string, payload?: object, organisation?: string) {
    const all = await this.#server.fetchSockets();
    const sockets = all.filter(({ data }) => organisation === undefined || data.organisation === organisation);
    const received = sockets.map((socket) => socket.timeout(TIMEOUT_MS).emitWithAck('sync', { type, payload }));
    return (await Promise.allSettled(received)).filter(({ status }) => status === 'fulfilled').length;
  }

  async connections() {
    return (await this.#server.fetchSockets()).length;
  }

  /** Cuts the links to all clients, as if the network had failed for a moment. */
  drop() {
    this.#server.disconnectSockets(true);
  }

  async close() {
    this.drop();
    await this.#server.close();
  }
}
