import debug from 'debug';
import open from 'socket.io-client-2';

/** Prints received packets to the browser's console, if "Debug Logging" is on in the hidden panel. */
const output = debug('duru-client:room');

export function openSocket(address: string, options: object) {
  const socket = open(address, options);
  socket.io.on('packet', output);
  return socket;
}
