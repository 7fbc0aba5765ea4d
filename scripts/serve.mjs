/** Serves a finished build as a web server would, with the build configuration that its users need. */
import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { createServer } from 'node:http';
import { extname, join, normalize } from 'node:path';
import environment, { configure } from '../config/environment.mjs';

const TYPES = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
};

/**
 * `versions` are further versions, each in a folder of its name.
 * @param {{ dist: string, host?: string, port?: number, config?: object, versions?: string[] }} options
 */
export async function serveClient({ dist, host = '127.0.0.1', port = 0, config = {}, versions = [] }) {
  const record = { ...environment('production'), ...config };

  const server = createServer(async (request, response) => {
    const address = normalize(decodeURIComponent(new URL(request.url, 'http://client').pathname));
    const appVersion = versions.find((version) => address.startsWith(`/${version}/`));
    const path = appVersion ? address.slice(appVersion.length + 1) : address;
    const file = join(dist, path);
    const found = path !== '/' && (await stat(file).catch(() => null))?.isFile();
    if (found && extname(file) !== '.html') {
      response.setHeader('Content-Type', TYPES[extname(file)] ?? 'application/octet-stream');
      // Their names change with their content.
      if (path.startsWith('/assets/')) response.setHeader('Cache-Control', 'public, max-age=31536000, immutable');
      createReadStream(file).pipe(response);
      return;
    }
    // Every other address is a screen of the client, and the client's router finds it.
    const page = await readFile(found ? file : join(dist, 'index.html'), 'utf8');
    response.setHeader('Content-Type', TYPES['.html']);
    response.end(configure(page, appVersion ? { ...record, appVersion } : record));
  });

  await new Promise((resolve, reject) => server.once('error', reject).listen(port, host, resolve));
  return {
    url: `http://${host}:${server.address().port}`,
    close: () =>
      new Promise((resolve) => {
        server.close(resolve);
        server.closeAllConnections();
      }),
  };
}
