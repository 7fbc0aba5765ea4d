import { createSocket } from 'node:dgram';
import { createServer } from 'node:net';
import type { Room } from '../../room.ts';
import type { Display } from '../../types.ts';

/** The ports to which devices send shares that don't use WebRTC. */
const TCP = [7000, 7100, 8000];
const UDP = [8001, 8002, 8003];

/** Asks the sharing device to connect to all these ports. */
export const PORT_CHECK = {
  overridden_stream: 'port-check',
  port_check_ports_tcp: TCP,
  port_check_ports_udp: UDP,
};

/** Opens all ports until the display ends, and notes in the display which of them the device has reached. */
export function checkPorts(room: Room, display: Display) {
  const results = Object.fromEntries([...TCP, ...UDP].map((port) => [port, { value: false }]));
  display.data.port_check_results = results;
  const reached = (port: number) => () => {
    if (results[port]?.value) return;
    results[port] = { value: true };
    room.change(display, { ready: Object.values(results).every(({ value }) => value) });
  };
  const host = new URL(room.url).hostname;
  // Ignore errors: a port that another program uses rightly counts as not reached.
  const ignore = () => {};
  const servers = TCP.map((port) => {
    const count = reached(port);
    const server = createServer((socket) => socket.on('error', ignore).end(count));
    return server.on('error', ignore).listen(port, host);
  });
  const sockets = UDP.map((port) => {
    const socket = createSocket('udp4').on('error', ignore).on('message', reached(port));
    socket.bind(port, host);
    return socket;
  });
  room.endings.set(display.id, () => [...servers, ...sockets].forEach((one) => one.close()));
}
