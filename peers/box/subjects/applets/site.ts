import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

const TYPES: Record<string, string> = {
  css: 'text/css; charset=utf-8',
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
};

/**
 * Serves the pages of all applets, until this process ends. They have a host name of their own: browsers run pages that
 * differ only by their port in one process, where a busy applet would stall the client.
 */
export async function serveSite() {
  const server = createServer(({ url = '' }, response) => {
    const [, name = '', kind = ''] = /^\/([a-z]+\.(\w+))(\?.*)?$/.exec(url) ?? [];
    readFile(new URL(`site/${name}`, import.meta.url)).then(
      (content) => response.writeHead(200, { 'Content-Type': TYPES[kind] }).end(content),
      () => response.writeHead(404).end(),
    );
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  server.unref();
  return `http://applets.localhost:${(server.address() as AddressInfo).port}`;
}
