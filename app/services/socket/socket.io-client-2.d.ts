/** The boxes speak the second revision of the protocol; its client came without types. */
declare module 'socket.io-client-2' {
  import type { BoxSocket } from 'duru/services/socket/index.ts';

  /** Every packet of the connection passes its manager. */
  interface Managed {
    io: { on(name: 'packet', handler: (packet: unknown) => void): unknown };
  }

  export default function open(address: string, options: object): BoxSocket & Managed;
}
