/** `npm start`: everything that a newcomer needs to see the client at work. */
import { setInterval } from 'node:timers';
import { checkNode, installPackages } from './setup.mjs';

checkNode();
installPackages();

// npm doesn't hand a signal on to what its shell has started, which would go on and keep the ports.
const shell = process.ppid;
setInterval(() => process.ppid !== shell && process.exit(), 1000).unref();

const { register } = await import('tsx/esm/api');
register();
await import('./start.ts');
