import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join, posix, win32 } from 'node:path';
import { test } from 'node:test';
import { fileIn, serveSite } from './site.ts';

test('an address means a file of the folder on every system, and never one outside', () => {
  const cases: [path: typeof posix, folder: string, address: string, file: string | null][] = [
    [posix, '/duru/dist', '/assets/main.js', '/duru/dist/assets/main.js'],
    [posix, '/duru/dist', '/..data', '/duru/dist/..data'],
    [posix, '/duru/dist', '/../secret', null],
    [win32, String.raw`C:\duru\dist`, '/assets/main.js', String.raw`C:\duru\dist\assets\main.js`],
    [win32, String.raw`C:\duru\dist`, String.raw`/..\..\secret`, null],
    [win32, String.raw`C:\duru\dist`, String.raw`/assets\..\..\secret`, null],
  ];
  for (const [path, folder, address, file] of cases) assert.equal(fileIn(folder, address, path), file, address);
});

test('unknown files and failed saves are told, and a page runs only its own scripts', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'duru-site-'));
  const script = 'start();';
  await writeFile(join(folder, 'index.html'), `<script>${script}</script><script src="/main.js"></script>`);
  await writeFile(join(folder, 'main.js'), '');
  await mkdir(join(folder, 'assets'));
  const site = await serveSite({ dist: folder, origin: 'http://duru.localhost', ready: Promise.resolve() });
  const ask = (method: string, address: string) =>
    new Promise<{ status?: number; policy?: unknown }>((resolve, reject) => {
      const { port } = site;
      const path = address.replace('http://duru.localhost', '');
      const asked = request({ headers: { host: 'duru.localhost' }, method, path, port }, (answer) => {
        answer.resume();
        resolve({ status: answer.statusCode, policy: answer.headers['content-security-policy'] });
      });
      asked.on('error', reject).end(method === 'PUT' ? 'a picture' : undefined);
    });

  const taken = join(folder, 'taken');
  await mkdir(taken);
  const picture = join(folder, 'picture.jpg');
  const address = site.writable(picture);
  const cases: [method: string, address: string, status: number][] = [
    ['GET', '/main.js', 200],
    ['GET', '/rooms/1', 200],
    ['GET', '/whiteboard/room/https%3A%2F%2Fbox%2Ftimeline.png', 200],
    ['GET', '/switch/select-org/St.%20Mary%20School', 200],
    ['GET', '/assets/old-build.js', 404],
    ['GET', '/opened/unknown', 404],
    ['PUT', address, 204],
    ['PUT', address, 404], // an upload's address works only once, so the second upload fails
    ['PUT', site.writable(taken), 500],
  ];
  for (const [method, path, status] of cases) assert.equal((await ask(method, path)).status, status, path);
  assert.equal(await readFile(picture, 'utf8'), 'a picture');

  const hash = createHash('sha256').update(script).digest('base64');
  assert.match(String((await ask('GET', '/')).policy), /^script-src 'self' 'sha256-[^ ]+';/);
  assert.ok(String((await ask('GET', '/')).policy).includes(hash));
  site.close();
  await rm(folder, { recursive: true });
});
