import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { test } from 'node:test';
import type { Transfer } from './api.ts';
import { createFiles } from './files.ts';
import type { Site } from './site.ts';

test('a file arrives whole in both directions, and its way is told', async () => {
  const firmware = Buffer.alloc(3_000_000, 'duru');
  let received = Buffer.alloc(0);
  let length: string | undefined;
  const server = createServer((request, response) => {
    if (request.method === 'GET') return response.setHeader('Content-Length', firmware.length).end(firmware);
    length = request.headers['content-length'];
    void buffer(request).then((body) => {
      received = body;
      response.writeHead(202).end();
    });
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const home = await mkdtemp(join(tmpdir(), 'duru-files-'));
  const told: Transfer[] = [];
  const { files } = createFiles(home, {} as Site, (transfer) => told.push(transfer));

  const path = await files.download(url);
  assert.deepEqual(await readFile(path), firmware);
  const whole = { loaded: firmware.length, total: firmware.length };
  assert.deepEqual(told.at(-1), whole);

  told.length = 0;
  const request = { filename: 'box.img', filePath: path, key: 'update', mimeType: 'application/octet-stream', url };
  assert.equal(await files.upload(request), 202);
  // Boxes can't read a body that comes in chunks, so it needs a length.
  assert.equal(length, String(received.length));
  assert.ok(received.includes(firmware));
  assert.match(received.toString('latin1', 0, 300), /name="update"; filename="box\.img"/);
  assert.deepEqual(told.at(-1), whole);
  assert.ok(told.every(({ loaded }, index) => loaded > (told[index - 1]?.loaded ?? 0)));

  server.close();
  await Promise.all([rm(path), rm(home, { recursive: true })]);
});
