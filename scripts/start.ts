import { readdirSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { createServer } from 'vite';
import { PASSWORD, startBackend } from '../peers/backend/index.ts';
import type { Room } from '../peers/backend/subjects/rooms/index.ts';
import { startBox } from '../peers/box/index.ts';

const BACKEND_PORT = 3000;
const CLIENT_PORT = 4200;

/** Takes any other port when this one is in use, and tells the client. */
async function startAnyBackend() {
  const backend = await startBackend({ port: BACKEND_PORT }).catch(() => startBackend());
  process.env.DURU_BACKEND = backend.url;
  return backend;
}

/** Every box listens on the same port, so each needs an address of its own. Another Duru may have taken the first. */
const NETWORKS = Array.from({ length: 9 }, (_, number) => `127.0.${number}`);

async function startBoxIn(room: Room, network: string) {
  const { alertOf, personOf: people } = backend;
  const { id, name, screens } = room;
  const host = `${network}.${id}`;
  const box = await startBox({ alertOf, host, name, people, screens });
  room.ip_address = host;
  return box;
}

/** One in each room. Some systems have a single loopback address, which is enough for the first room. */
async function startBoxes() {
  const [first, ...others] = backend.state.data.rooms.filter((room) => room.is_online);
  for (const network of first ? NETWORKS : []) {
    const box = first && (await startBoxIn(first, network).catch(() => undefined));
    if (!box) continue;
    const results = await Promise.allSettled(others.map((room) => startBoxIn(room, network)));
    return [box, ...results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []))];
  }
  console.error("\nNo room's box can start: something else holds its port. Is Duru running already?\n");
  process.exit(1);
}

const backend = await startAnyBackend();
const boxes = await startBoxes();
const client = await createServer({ server: { port: CLIENT_PORT, host: '127.0.0.1' }, logLevel: 'warn' });
await client.listen();
const address = client.resolvedUrls?.local[0] ?? `http://127.0.0.1:${CLIENT_PORT}/`;
// The development server compiles what is asked for. Ask for all of it now, not when the first visitor waits.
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
