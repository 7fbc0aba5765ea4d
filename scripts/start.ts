import { createServer } from 'vite';
import { PASSWORD, startBackend } from '../peers/backend/index.ts';

// The client's development configuration expects the backend here.
const BACKEND_PORT = 3000;
const CLIENT_PORT = 4200;

const backend = await startBackend({ port: BACKEND_PORT });
const client = await createServer({ server: { port: CLIENT_PORT, host: '127.0.0.1' }, logLevel: 'warn' });
await client.listen();
const address = client.resolvedUrls?.local[0] ?? `http://127.0.0.1:${CLIENT_PORT}/`;
// The first visit waits for nothing then.
await client.warmupRequest('/app/main.ts');

console.log(`
Duru runs. Open the client, pick Harbourview School and sign in:

  Client     ${address}
  Teacher    amira@harbourview.example
  Password   ${PASSWORD}
  Backend    ${backend.url}/control/log (what the client asks)

Ctrl+C ends it.`);
