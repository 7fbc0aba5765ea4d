/** `npm start` starts everything that a newcomer needs to see the client at work. */
import { setInterval } from 'node:timers';
import { checkNode, installPackages } from './setup.mjs';

checkNode();
installPackages();

// A signal that ends npm doesn't end this process, which would keep its ports. So end when the parent process has gone.
const shell = process.ppid;
setInterval(() => process.ppid !== shell && process.exit(), 1000).unref();

const { register } = await import('tsx/esm/api');
register();
await import('./start.ts');
