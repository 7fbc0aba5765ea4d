/**
 * The web server from which the browser loads the client, and the files that the client uses. Only programs on this
 * computer can reach it.
 */
import { createHash, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import nodePath, { posix } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { lookup } from 'mrmime';

interface Options {
  dist: string;
  configure?: (page: string) => string;
  origin: string;
  /**
   * The client's page is sent only when this has resolved, because the host must first prepare the object with which
   * the page calls the host.
   */
  ready: Promise<void>;
}

/**
 * Returns the headers for a page. They let the browser run only the page's inline scripts and the scripts of this
 * server.
 */
function headersFor(page: string) {
  const own = [...page.matchAll(/<script>([^]*?)<\/script>/g)].map(
    ([, script = '']) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  );
  return {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': `script-src 'self' ${own.join(' ')}; object-src 'none'; base-uri 'self'`,
  };
}

export type Site = Awaited<ReturnType<typeof serveSite>>;

export async function serveSite({ dist, configure = (page) => page, origin, ready }: Options) {
  const opened = new Map<string, string>();
  const writable = new Map<string, { file: string; flags: 'w' | 'a' }>();
  /**
   * Pages that the host itself has written, such as the one that explains why the client doesn't open, by their paths.
   */
  const pages = new Map<string, string>();

  /**
   * Whether the server answers 404 if no file has this path. It does so in the folders of the build, and below `/new/`
   * and `/opened/`. For all other paths, it sends a page.
   */
  async function canBeMissing(path: string) {
    const [, folder = '', name] = path.split('/');
    if (name === undefined) return false;
    return ['new', 'opened'].includes(folder) || (await look(fileIn(dist, folder)))?.isDirectory() === true;
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    // Refuse requests for any other host name. Another site could let its own name lead to this port, to read the
    // files.
    if (request.headers.host !== new URL(origin).host) return void response.writeHead(403).end();
    const path = pathIn(request.url ?? '/');
    if (path === undefined) return void response.writeHead(400).end();
    const target = writable.get(path);
    if (target && request.method === 'PUT') {
      writable.delete(path);
      await pipeline(request, createWriteStream(target.file, { flags: target.flags, mode: 0o600 }));
      return void response.writeHead(204).end();
    }
    const file = opened.get(path);
    if (file) return sendRange(file, request, response);

    const asset = fileIn(dist, path);
    const found = (await look(asset))?.isFile() ? asset : null;
    if (found && !found.endsWith('.html')) return sendRange(found, request, response);
    // A path without a file usually means a screen of the client. It gets the client's page, whose router then shows
    // the screen.
    const isPage = found || !(await canBeMissing(path));
    if (!['GET', 'HEAD'].includes(request.method ?? '') || !isPage) return void response.writeHead(404).end();
    const own = pages.get(path);
    if (own) return void response.writeHead(200, headersFor(own)).end(own);
    await ready;
    const page = configure(await readFile(found ?? nodePath.join(dist, 'index.html'), 'utf8'));
    response.writeHead(200, headersFor(page)).end(page);
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(async (error: Error) => {
      console.warn(`${request.method} failed: ${error.message}`);
      if (response.headersSent) return void response.destroy();
      // The browser's error page would replace the window's first page, to which the host is just connecting.
      await ready;
      response.writeHead(500).end();
    });
  });

  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
  return {
    port: (server.address() as AddressInfo).port,
    /**
     * Returns an address at which the page can read this file. Other programs on this computer can't guess the address.
     */
    address(file: string) {
      const path = `/opened/${randomUUID()}`;
      opened.set(path, file);
      return origin + path;
    },
    /**
     * Returns an address to which the page can send this file's content once. With the flag `a`, the content is added
     * to the end of the file.
     */
    writable(file: string, flags: 'w' | 'a' = 'w') {
      const path = `/new/${randomUUID()}`;
      writable.set(path, { file, flags });
      return origin + path;
    },
    /** Serves this page from now on, and returns its path. */
    show(page: string) {
      const path = `/host/${randomUUID()}`;
      pages.set(path, page);
      return path;
    },
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

/** Returns the path part of a URL, decoded. Its names are separated by `/` on every operating system. */
function pathIn(address: string) {
  try {
    return posix.normalize(decodeURIComponent(new URL(address, 'http://client').pathname));
  } catch {
    return undefined; // the address is malformed
  }
}

/**
 * Returns the path of the file that an address means, or null if it leads out of the folder. Tests pass the path
 * functions of another system as the last argument.
 */
export function fileIn(folder: string, address: string, { join, relative, isAbsolute, sep } = nodePath) {
  const file = join(folder, address);
  const way = relative(folder, file);
  return isAbsolute(way) || way.split(sep)[0] === '..' ? null : file;
}

/** Resolves with null if there is no such file or folder. */
const look = async (path: string | null) => (path === null ? null : stat(path).catch(() => null));

/** Sends the file, or the part of it that the browser has asked for. */
async function sendRange(file: string, request: IncomingMessage, response: ServerResponse) {
  const size = (await look(file))?.size;
  if (size === undefined) return void response.writeHead(404).end();
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
  const start = Number(first ?? 0);
  const end = Math.min(last ? Number(last) : size - 1, size - 1);
  if (start > end && size > 0) return void response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
  response.writeHead(first ? 206 : 200, {
    'Accept-Ranges': 'bytes',
    'Content-Length': size === 0 ? 0 : end - start + 1,
    'Content-Type': lookup(file) ?? 'application/octet-stream',
    ...(first && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  });
  if (size === 0) return void response.end();
  const stream = createReadStream(file, { start, end });
  stream.on('error', () => response.destroy());
  response.on('close', () => stream.destroy()); // close the file even if the browser stops reading early
  stream.pipe(response);
}
