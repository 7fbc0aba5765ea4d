/** Boxes speak the second revision of the protocol; its server came without types. */
declare module 'socket.io-2' {
  import type { Server } from 'node:http';

  export interface Socket {
    id: string;
    connected: boolean;
    handshake: { query: Record<string, string> };
    conn: { close(): void };
    /**
     * When the client wants an acknowledgement, the last value is a function that sends it.
     */
    on(name: string, handler: (...values: unknown[]) => void): this;
    emit(name: string, ...values: unknown[]): this;
    disconnect(close?: boolean): this;
    /**
     * Runs for each incoming packet, before the handlers set with on; they get the packet only
     * once next is called.
     */
    use(middleware: (packet: [name: string, ...values: unknown[]], next: () => void) => void): this;
  }

  interface Link {
    on(name: 'connection', handler: (socket: Socket) => void): void;
    close(done?: () => void): void;
  }

  export default function listen(server: Server, options: object): Link;
}
