import debug from 'debug';
import open from 'socket.io-client-2';

/** Prints every packet from the box to the console, when "Debug Logging" is on in the hidden panel. */
const output = debug('duru-client:room');

export function openSocket(address: string, options: object) {
  const socket = open(address, options);
  socket.io.on('packet', output);
  return socket;
}
