import debug from 'debug';
import open from 'socket.io-client-2';

/** All that the box says, as it comes. The hidden panel's "Debug Logging" shows it in the console. */
const output = debug('duru-client:room');

export function openSocket(address: string, options: object) {
  const socket = open(address, options);
  socket.io.on('packet', output);
  return socket;
}
