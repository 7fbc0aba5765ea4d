/** Tries whether this computer reaches a port of a box, which a page can't. */
import { createSocket } from 'node:dgram';
import { connect } from 'node:net';
import type { HostApi } from './api.ts';

/** In ms. */
const TIMEOUT = 5000;

export const ports: HostApi['ports'] = {
  reach(host, port, way) {
    if (way === 'udp') {
      const socket = createSocket('udp4');
      return new Promise<void>((resolve, reject) => {
        socket.on('error', reject).send('ping', port, host, (error) => (error ? reject(error) : resolve()));
      }).finally(() => socket.close());
    }
    const socket = connect({ host, port, timeout: TIMEOUT });
    return new Promise<void>((resolve, reject) => {
      socket.once('connect', resolve).once('error', reject);
      socket.once('timeout', () => reject(new Error('no answer')));
    }).finally(() => socket.destroy());
  },
};
