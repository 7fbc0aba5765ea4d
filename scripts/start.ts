/*
 * Starts the school, then a Vite development server for the client, and prints the addresses and
 * sign-in data once the client's modules are compiled. The school must come first, because
 * `startSchool` puts the backend's address into `DURU_BACKEND` of this same process. The open
 * servers keep the process running after the last line.
 */
import { readdirSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { createServer } from 'vite';
import { PASSWORD } from '../peers/backend/index.ts';
import { startSchool } from './school.ts';

const CLIENT_PORT = 4200;

const { backend, boxes } = await startSchool();
const client = await createServer({ server: { port: CLIENT_PORT, host: '127.0.0.1' }, logLevel: 'warn' });
await client.listen();
/**
 * Vite can move to another port if 4200 is taken, so ask the server for its address.
 */
const address = client.resolvedUrls?.local[0] ?? `http://127.0.0.1:${CLIENT_PORT}/`;
// The development server compiles files only on request. Request them all now, so that the first visitor needn't wait.
console.log('Preparing the client. The first time, this can take a minute or two …');
const modules = readdirSync('app', { recursive: true, encoding: 'utf8' }).filter((file) => /\.g?ts$/.test(file));
await Promise.all(modules.map((file) => client.warmupRequest(`/app/${file}`)));
/**
 * Compiling can reveal packages that Vite has yet to bundle; each `processing` promise settles
 * when its bundling ends.
 */
const { discovered = {} } = client.environments.client.depsOptimizer?.metadata ?? {};
for (const { processing } of Object.values(discovered)) await processing;

console.log(`
Duru runs. Open the client, pick Harbourview School, sign in and enter ${boxes[0]?.room.name}.
Open its display in a second window and share your screen:

  Client     ${address}
  Teacher    amira@harbourview.example
  Student    ben@harbourview.example
  Technician tara@harbourview.example (sets up displays)
  Password   ${PASSWORD} (for all three)
  Guest      ${backend.state.data.guests[0]?.code} (a code that lets anybody in)
  Display    ${boxes[0]?.url}/
  Backend    ${backend.url}/control/log (what the client asks)

Ctrl+C ends it.`);

const isInNetwork = Object.values(networkInterfaces())
  .flat()
  .some((address) => address && !address.internal);
if (!isInNetwork)
  console.log('\nThis computer is in no network, and browsers send no video then: join one before you share.');
