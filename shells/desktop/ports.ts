/** Tries to reach a port of a box over TCP or UDP, because a page can't do that. */
import { createSocket } from 'node:dgram';
import { connect } from 'node:net';
import type { HostApi } from './api.ts';

const TIMEOUT_MS = 5000;

export const ports: HostApi['ports'] = {
  reach(host, port, way) {
    if (way === 'udp') {
      const socket = createSocket('udp4');
      return new Promise<void>((resolve, reject) => {
        socket.on('error', reject).send('ping', port, host, (error) => (error ? reject(error) : resolve()));
      }).finally(() => socket.close());
    }
    const socket = connect({ host, port, timeout: TIMEOUT_MS });
    return new Promise<void>((resolve, reject) => {
      socket.once('connect', resolve).once('error', reject);
      socket.once('timeout', () => reject(new Error('no answer')));
    }).finally(() => socket.destroy());
  },
};
