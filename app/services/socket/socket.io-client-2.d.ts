/** The boxes need version 2 of this library, which has no types of its own. */
declare module 'socket.io-client-2' {
  import type { BoxSocket } from 'duru/services/socket/index.ts';

  /** `io` is the socket's manager. It raises "packet" for every packet that arrives. */
  interface Managed {
    io: { on(name: 'packet', handler: (packet: unknown) => void): unknown };
  }

  export default function open(address: string, options: object): BoxSocket & Managed;
}
