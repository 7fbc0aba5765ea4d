import type { Subject } from '../subject.ts';

/** Tells clients their own address in the room's network. */
export default {
  web: {
    'GET reflect': (_box, { request: { socket } }) => ({ connectivity: { client_ip: socket.remoteAddress } }),
  },
} satisfies Subject;
