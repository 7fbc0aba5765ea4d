import { readdirSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { createServer } from 'vite';
import { PASSWORD, startBackend } from '../peers/backend/index.ts';
import { startBox } from '../peers/box/index.ts';

const BACKEND_PORT = 3000;
const CLIENT_PORT = 4200;

/** Many a program likes the same port; any other will do, as long as the client is told. */
async function startAnyBackend() {
  const backend = await startBackend({ port: BACKEND_PORT }).catch(() => startBackend());
  process.env.DURU_BACKEND = backend.url;
  return backend;
}

/** One for each of the first rooms, as far as the system has more than one loopback address. */
async function startBoxes() {
  const rooms = backend.state.data.rooms.filter((room) => room.is_online).slice(0, 3);
  const { personOf: people } = backend;
  const starting = rooms.map(({ ip_address: host, name, screens }) => startBox({ host, name, people, screens }));
  const [first, ...others] = await Promise.allSettled(starting);
  if (first?.status !== 'fulfilled') {
    console.error(`\nThe room's box can't start. Is Duru running already?\n${first?.reason}\n`);
    process.exit(1);
  }
  return [first.value, ...others.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []))];
}

const backend = await startAnyBackend();
const boxes = await startBoxes();
const client = await createServer({ server: { port: CLIENT_PORT, host: '127.0.0.1' }, logLevel: 'warn' });
await client.listen();
const address = client.resolvedUrls?.local[0] ?? `http://127.0.0.1:${CLIENT_PORT}/`;
// What isn't ready by now would keep the first visitor waiting before an empty page.
console.log('Preparing the client …');
const modules = readdirSync('app', { recursive: true, encoding: 'utf8' }).filter((file) => /\.g?ts$/.test(file));
await Promise.all(modules.map((file) => client.warmupRequest(`/app/${file}`)));
const { discovered = {} } = client.environments.client.depsOptimizer?.metadata ?? {};
for (const { processing } of Object.values(discovered)) await processing;

console.log(`
Duru runs. Open the client, pick Harbourview School, sign in and enter ${boxes[0]?.room.name}.
Open its display in a second window and share your screen:

  Client     ${address}
  Teacher    amira@harbourview.example
  Password   ${PASSWORD}
  Display    ${boxes[0]?.url}/
  Backend    ${backend.url}/control/log (what the client asks)

Ctrl+C ends it.`);

const isInNetwork = Object.values(networkInterfaces())
  .flat()
  .some((address) => address && !address.internal);
if (!isInNetwork)
  console.log('\nThis computer is in no network, and browsers send no video then: join one before you share.');
