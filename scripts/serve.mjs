/** Serves a finished build as a web server would. Callers can change the build configuration in its page. */
import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { createServer } from 'node:http';
import { extname, join, posix } from 'node:path';
import { lookup } from 'mrmime';
import environment, { configure } from '../config/environment.mjs';

const KEPT = 'public, max-age=31536000, immutable';

const isFile = async (path) => (await stat(path).catch(() => null))?.isFile() ?? false;

/** Returns the path of an address, without escapes. If they are broken, they stay. */
function readAddress(url) {
  const { pathname } = new URL(url, 'http://client');
  try {
    return posix.normalize(decodeURIComponent(pathname));
  } catch {
    return pathname;
  }
}

/**
 * Serves the build in the folder `dist`, which can hold other builds in folders of its own. `versions` names further
 * versions: each is the same build under another number, in a folder of that name. If a file is missing, the server
 * `refuses` with 404, sends the `nearest` page, or always sends the `main` page.
 * @param {{
 *   dist: string, host?: string, port?: number, config?: object, versions?: string[],
 *   missing?: 'refuses' | 'nearest' | 'main'
 * }} options
 */
export async function serveClient({
  dist,
  host = '127.0.0.1',
  port = 0,
  config = {},
  versions = [],
  missing = 'nearest',
}) {
  const record = { ...environment('production'), ...config };

  const server = createServer(async (request, response) => {
    const address = readAddress(request.url);
    const appVersion = versions.find((version) => address.startsWith(`/${version}/`));
    const path = appVersion ? address.slice(appVersion.length + 1) : address;
    const file = join(dist, path);
    const found = path !== '/' && (await isFile(file));
    // Browsers may keep assets, because the names of assets change with their content.
    const isAsset = path.includes('/assets/');
    if (found && extname(file) !== '.html') {
      response.setHeader('Content-Type', lookup(file) ?? 'application/octet-stream');
      if (isAsset) response.setHeader('Cache-Control', KEPT);
      createReadStream(file).pipe(response);
      return;
    }
    // An address without a file is a screen of the client, and the client's router finds it.
    const own = join(dist, path.split('/')[1] ?? '', 'index.html');
    const isOwn = (missing !== 'main' || /^\/[^/]+\/$/.test(path)) && (await isFile(own));
    const index = isOwn ? own : join(dist, 'index.html');
    const isMissing = /\.[a-z]\w*$/i.test(path) || (path.endsWith('/') && !isOwn);
    if (missing === 'refuses' && !found && isMissing) {
      response.writeHead(404).end('Not Found');
      return;
    }
    // Many servers send this header for everything below `assets/`, even for a page in place of a missing file.
    if (isAsset) response.setHeader('Cache-Control', KEPT);
    const page = await readFile(found ? file : index, 'utf8');
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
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
