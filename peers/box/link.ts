/*
 * Loads the untyped Socket.IO server with `require` and casts it to the hand-written types below,
 * which the compiler can't check against the package.
 */
import { createRequire } from 'node:module';
import type { Server } from 'node:http';

export interface Socket {
  id: string;
  connected: boolean;
  handshake: { query: Record<string, string | undefined> };
  conn: { close(atOnce: boolean): void };
  /**
   * With `true` this also closes the connection beneath, otherwise the client only leaves the
   * namespace.
   */
  disconnect(atOnce: boolean): void;
  on(name: string, handler: (...values: unknown[]) => void): this;
  listenerCount(name: string): number;
  emit(name: string, ...values: unknown[]): this;
  /**
   * A packet reaches the handlers set with `on` only once the middleware calls `next`.
   */
  use(middleware: (packet: [name: string, ...values: unknown[]], next: () => void) => void): this;
}

interface Link {
  on(name: 'connection', handler: (socket: Socket) => void): void;
  close(): void;
}

/** Boxes speak version 2 of Socket.IO. Its server package has no types. */
const listen = createRequire(import.meta.url)('socket.io-2') as (server: Server, options: object) => Link;

export default listen;
