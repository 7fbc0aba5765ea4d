import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtemp, writeFile } from 'node:fs/promises';
import { createServer, type AddressInfo, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { answerFilmRequest } from '../../app/lib/util/answerFilmRequest.ts';
import { serveFilm } from './films.ts';

test('ranges are read as boxes mean them', () => {
  const cases: [range: string, start: number | undefined, end?: number][] = [
    ['', 0, 9],
    ['Range: bytes=0-3', 0, 9],
    ['Range: bytes=4-', 4, 9],
    ['range: bytes=4-6', 4, 6],
    ['Range: bytes=-3', 0, 9],
    ['Range: bytes=10-', undefined],
    ['Range: bytes=4-10', undefined],
    ['Range: bytes=6-4', undefined],
  ];
  for (const [line, start, end] of cases) {
    const { range } = answerFilmRequest(`GET / HTTP/1.1\r\n${line}`, 10);
    assert.deepEqual(range, start === undefined ? null : { start, end }, line);
  }
});

test('a box gets a film through the connections that it asks for, one request after the other', async () => {
  const path = join(await mkdtemp(join(tmpdir(), 'duru-film-')), 'film #1.mp4');
  await writeFile(path, '0123456789');
  const box = createServer().listen(0, '127.0.0.1');
  await once(box, 'listening');
  const { port } = box.address() as AddressInfo;

  const reached = once(box, 'connection');
  let hasEnded = () => {};
  const ended = new Promise<void>((resolve) => (hasEnded = resolve));
  await serveFilm({ host: '127.0.0.1', port, path }, hasEnded);
  const [control] = (await reached) as [Socket];

  const opened = once(box, 'connection');
  // The four bytes with which a box asks for a connection can arrive in pieces.
  control.write(Buffer.from([0, 0]));
  control.write(Buffer.from([0, 7]));
  const [tunnel] = (await opened) as [Socket];
  let text = '';
  tunnel.on('data', (data) => (text += data.toString()));
  tunnel.write('GET / HTTP/1.1\r\nRange: bytes=4-6\r\n\r\nGET / HTTP/1.1\r\nRange: bytes=99-\r\n\r\n');
  tunnel.write('GET / HTTP/1.1\r\nConnection: close\r\n\r\n');
  await once(tunnel, 'end');
  const heads = text.split(/\r\n\r\n/);
  assert.match(heads[0] ?? '', /^HTTP\/1\.1 206 .*Content-Range: bytes 4-6\/10$/s);
  assert.match(heads[1] ?? '', /^456HTTP\/1\.1 416 /);
  assert.match(heads[2] ?? '', /^HTTP\/1\.1 200 .*Content-Length: 10/s);
  assert.equal(heads[3], '0123456789');

  control.end();
  await ended;
  box.close();
});
