import assert from 'node:assert/strict';
import { request } from 'node:http';
import { test } from 'node:test';
import { WebSocket } from 'ws';
import { startBackend } from '../backend/index.ts';
import { startBox } from '../box/index.ts';

/** Sends a request with `node:http`, because `fetch` can't set the `Host` header. */
const ask = (url: string, path: string, headers: Record<string, string>) =>
  new Promise<number | undefined>((resolve, reject) => {
    request(url + path, { headers }, (response) => resolve(response.resume().statusCode))
      .on('error', reject)
      .end();
  });

const opens = (url: string, headers: Record<string, string>) =>
  new Promise<boolean>((resolve) => {
    const socket = new WebSocket(url.replace('http', 'ws'), { headers });
    socket.on('open', () => resolve(true)).on('error', () => resolve(false));
    socket.on('open', () => socket.close());
  });

test('only this computer’s pages reach the peers, and only its own read the backend’s log', async (t) => {
  const backend = await startBackend();
  t.after(() => backend.close());
  const box = await startBox({ port: 0 });
  t.after(() => box.close());
  const peers = [
    { control: '/control/log', data: '/api/v1/organisations', link: '/sync/client/v1/live', url: backend.url },
    { data: '/reflect', link: '/socket.io', url: box.url },
  ];
  for (const { control, data, link, url } of peers) {
    const { host, port } = new URL(url);
    const cases: [who: string, headers: Record<string, string>, data: number, control: number][] = [
      ['no page', {}, 200, 200],
      ['its own page', { Origin: url }, 200, 200],
      ['the client', { Origin: 'http://localhost:4200' }, 200, 403],
      ['an applet', { Origin: 'http://applets.localhost:4300' }, 200, 403],
      ['a web page', { Origin: 'https://elsewhere.example' }, 403, 403],
      ['a name that only looks near', { Origin: 'http://127.0.0.1.elsewhere.example' }, 403, 403],
      ['a page without an origin', { Origin: 'null' }, 403, 403],
      ['a name that was made to point here', { Host: `elsewhere.example:${port}` }, 403, 403],
      ['a page under such a name', { Host: `x.example:${port}`, Origin: `http://x.example:${port}` }, 403, 403],
    ];
    for (const [who, headers, dataStatus, controlStatus] of cases) {
      assert.equal(await ask(url, data, headers), dataStatus, who);
      if (control) assert.equal(await ask(url, control, headers), controlStatus, `the log, ${who}`);
      const linkStatus = await ask(url, `${link}/?EIO=${url === box.url ? 3 : 4}&transport=polling`, headers);
      assert.equal(linkStatus, dataStatus, `the link, ${who}`);
    }
    assert.equal(await opens(`http://${host}/`, { Origin: 'https://elsewhere.example' }), false);
  }
  assert.equal(await opens(box.url, { Origin: box.url }), true);
  assert.equal(await opens(box.url, { Origin: 'http://localhost:4200' }), false);
});
