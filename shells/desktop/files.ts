/**
 * The files of this computer that the client may use: its own, those that it has downloaded, and those that the user
 * has chosen.
 */
import { createHash, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream, rmSync } from 'node:fs';
import { copyFile, mkdir, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { HostApi } from './api.ts';
import { attempt } from './attempt.ts';
import { picturesFolder } from './folders.ts';
import { reachable } from './new-boxes.ts';
import type { Site } from './site.ts';
import { readStored, readToChange, writeStored } from './stored.ts';
import { counted, formFor, type Tell } from './transfers.ts';

const FOLDERS = ['BackgroundImages', 'PlayContentCache'];

/** The names that a saved picture may have. They have no path separators, so a picture never leaves its folder. */
const PICTURE = /^[\w-]+\.jpg$/;

/**
 * Temporary files that the client has downloaded. They are deleted when the application ends, because nobody would find
 * them later.
 */
const fetched = new Set<string>();
process.once('exit', () => fetched.forEach((path) => rmSync(path, { force: true })));

/** What a file contained when it was last read, and how to tell whether it has changed since. */
interface Reading {
  hash: string;
  modifiedAt: number;
  size: number;
}

interface Options {
  /** The names of the client's own folders in `home`. */
  folders?: string[];
  /** Loads a file that the host itself can't load. */
  fetchOtherwise?: (url: string) => Promise<Response>;
}

/** `tell` gets the progress of downloads and uploads. */
export function createFiles(home: string, site: Site, tell: Tell, { folders = FOLDERS, fetchOtherwise }: Options = {}) {
  const list = join(home, 'opened-files.json');
  const hashes = join(home, 'file-hashes.json');
  const stored = readStored<unknown>(list, []);
  /** The files in playlists. The client may open them after a restart, too. */
  const kept = new Set<string>(Array.isArray(stored) ? stored : []);
  /**
   * A playlist compares the hashes of its files each time that it is played, and a long film takes many seconds to read.
   * So the hashes of these files outlast a restart.
   */
  const readings = new Map(Object.entries(readStored<Record<string, Reading>>(hashes, {})));
  const storeReadings = () =>
    attempt('the hashes of its films', () =>
      writeStored(hashes, Object.fromEntries([...readings].filter(([path]) => kept.has(path)))),
    );
  /**
   * The files outside the client's own folders that the page may use. The user has chosen them, or the client has
   * downloaded them. The page can't add a path of its own.
   */
  const opened = new Set(kept);

  const folderOf = (name: string) => {
    if (!folders.includes(name)) throw new Error(`there is no folder ${name}`);
    return join(home, name);
  };
  const isOwn = (path: string) => folders.some((name) => dirname(path) === join(home, name));

  const isAllowed = (path: string) => opened.has(path) || isOwn(path);

  function allowed(path: string) {
    if (!isAllowed(path)) throw new Error('the user has not opened this file');
    return path;
  }

  async function newFile(name: string) {
    const folder = folderOf(name);
    await mkdir(folder, { recursive: true });
    return join(folder, randomUUID());
  }

  const files: HostApi['files'] = {
    address: async (path) => site.address(allowed(path)),
    async stat(path) {
      // A playlist can name files that the user has chosen on another computer. Here, they count as missing.
      const found = isAllowed(path) ? await stat(path).catch(() => null) : null;
      return found?.isFile() ? { size: found.size, createdAt: Math.round(found.birthtimeMs) } : null;
    },
    async keep(path) {
      if (kept.has(path) || isOwn(path)) return;
      kept.add(allowed(path));
      // If the list couldn't be read at the start, `kept` lacks the files that were kept before.
      const before = readToChange(list);
      writeStored(list, [...new Set([...(Array.isArray(before) ? before : []), ...kept])]);
      await storeReadings();
    },
    async hash(path) {
      const { mtimeMs: modifiedAt, size } = await stat(allowed(path));
      const known = readings.get(path);
      if (known?.modifiedAt === modifiedAt && known.size === size) return known.hash;
      const digest = createHash('md5');
      await pipeline(createReadStream(path), digest);
      const hash = digest.digest('hex');
      readings.set(path, { hash, modifiedAt, size });
      if (kept.has(path)) await storeReadings();
      return hash;
    },
    async list(name) {
      const folder = folderOf(name);
      return (await readdir(folder).catch(() => [])).map((file) => join(folder, file));
    },
    async create(name) {
      const path = await newFile(name);
      return { path, address: site.writable(path) };
    },
    async copy(path, name) {
      const copy = await newFile(name);
      await copyFile(allowed(path), copy);
      return copy;
    },
    async remove(path) {
      if (!isOwn(path)) throw new Error('this file is not the client’s own');
      await rm(path, { force: true });
    },
    async savePicture(name) {
      if (!PICTURE.test(name)) throw new Error(`no picture is called ${name}`);
      const folder = join(await picturesFolder(), 'Duru');
      await mkdir(folder, { recursive: true });
      return site.writable(join(folder, name));
    },
    async download(url) {
      const { protocol } = new URL(url);
      if (protocol !== 'http:' && protocol !== 'https:') throw new Error(`nothing can be fetched from ${protocol}`);
      const response = await fetch(url).catch((error: unknown) => {
        if (fetchOtherwise) return fetchOtherwise(url);
        throw error;
      });
      if (!response.ok || !response.body) throw new Error(`the server answered ${response.status}`);
      const path = join(tmpdir(), randomUUID());
      fetched.add(path);
      // If the content is compressed, its length is that of the compressed bytes, so the real length is unknown.
      const total = response.headers.has('content-encoding') ? 0 : Number(response.headers.get('content-length'));
      const body = response.body.pipeThrough(counted(total, tell));
      try {
        await pipeline(Readable.fromWeb(body as never), createWriteStream(path, { mode: 0o600 }));
      } catch (error) {
        await rm(path, { force: true });
        throw error;
      }
      opened.add(path);
      return path;
    },
    async upload(request) {
      allowed(request.filePath);
      const { headers, url } = request;
      const { status } = await fetch(reachable(url), { method: 'POST', headers, body: await formFor(request, tell) });
      return status;
    },
  };

  return {
    files,
    allowed,
    /** Lets the client use this file, because the user has chosen it. */
    async open(path: string) {
      opened.add(path);
    },
  };
}
