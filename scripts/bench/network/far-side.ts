/**
 * Runs in a network of its own. Passes each connection to one of these addresses on to the script that started it, so
 * that a browser in this network reaches the servers in the other one without the bad network between them.
 */
import { createServer } from 'node:net';

process.on('message', ({ host, port }: { host: string; port: number }) => {
  createServer({ pauseOnConnect: true }, (socket) => process.send?.({ host, port }, socket)).listen(port, host, () =>
    process.send?.('ready'),
  );
});
process.on('disconnect', () => process.exit());
