/** The folder of the logs. The client writes its own logs there, and the host notes what happens around the client. */
import { appendFile, mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises';
import { createReadStream, createWriteStream } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { attempt } from './attempt.ts';
import type { HostApi } from './api.ts';
import type { Site } from './site.ts';

/** The names of logs. They have no path separators, so a name never leads out of the folder. */
const NAME = /^[\w-]+\.(render|main|context|tar\.gz|dmp)$/;
/** A tar archive consists of blocks of this size. */
const BLOCK_BYTES = 512;

/** The block that stands before each file in a tar archive. Its numbers are written as octal texts. */
function headerOf(name: string, size: number, changedAt: number) {
  const header = Buffer.alloc(BLOCK_BYTES);
  const octal = (number: number, place: number, length: number) =>
    header.write(number.toString(8).padStart(length - 1, '0'), place);
  header.write(name, 0, 100);
  octal(0o600, 100, 8);
  octal(0, 108, 8); // the owner
  octal(0, 116, 8); // the group
  octal(size, 124, 12);
  octal(Math.floor(changedAt / 1000), 136, 12);
  header.write('        0', 148); // blanks in place of the checksum, which is written below; "0" means an ordinary file
  header.write('ustar\u000000', 257);
  octal(
    header.reduce((sum, byte) => sum + byte, 0),
    148,
    7,
  );
  header[154] = 0;
  return header;
}

async function* archive(folder: string, names: string[]) {
  for (const name of names) {
    const file = join(folder, name);
    const { size, mtimeMs } = await stat(file);
    yield headerOf(name, size, mtimeMs);
    if (size > 0) yield* createReadStream(file, { end: size - 1 });
    yield Buffer.alloc((BLOCK_BYTES - (size % BLOCK_BYTES)) % BLOCK_BYTES);
  }
  yield Buffer.alloc(2 * BLOCK_BYTES);
}

/** Deletes the archives that were unfinished when the application last ended. */
async function deleteUnfinished(folder: string) {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.part'));
  await Promise.all(names.map((name) => rm(join(folder, name), { force: true, recursive: true })));
}

/** Moves the browser's crash reports into the folder of the logs, from which the client sends them to the backend. */
async function takeCrashes(from: string, folder: string) {
  const names = await readdir(from).catch(() => []);
  const records = names.filter((name) => name.endsWith('.dmp'));
  // If another program still holds a report, the next start takes it.
  await Promise.all(records.map((name) => attempt(name, () => rename(join(from, name), join(folder, name)))));
}

/** `crashReports` is the folder in which the browser leaves its crash reports. */
export async function createLogs(home: string, site: Site, crashReports: string) {
  const folder = join(home, 'Logs');
  await attempt('the folder of its logs', () => mkdir(folder, { recursive: true, mode: 0o700 }));
  await attempt('tidy logs', () => deleteUnfinished(folder));
  await takeCrashes(crashReports, folder);
  const run = `${new Date().toISOString().replace(/\W/g, '')}-${process.pid}`;
  const own = join(folder, `${run}.main`);

  const pathOf = (name: string) => {
    if (!NAME.test(name)) throw new Error(`no log is called ${name}`);
    return join(folder, name);
  };

  const logs: HostApi['logs'] = {
    run: async () => run,
    async list() {
      const names = (await readdir(folder)).filter((name) => NAME.test(name));
      return Promise.all(names.map(async (name) => ({ name, size: (await stat(join(folder, name))).size })));
    },
    address: async (name) => site.address(pathOf(name)),
    appending: async (name) => site.writable(pathOf(name), 'a'),
    async pack(name, names) {
      const path = pathOf(name);
      names.forEach(pathOf);
      // An archive gets its name only when it is complete.
      const unfinished = `${path}.part`;
      try {
        await pipeline(
          Readable.from(archive(folder, names)),
          createGzip(),
          createWriteStream(unfinished, { mode: 0o600 }),
        );
        // Windows brings a file to the disk only for somebody who may write to it.
        const file = await open(unfinished, 'r+');
        await file.sync().finally(() => file.close());
        await rename(unfinished, path);
      } catch (error) {
        await rm(unfinished, { force: true });
        throw error;
      }
    },
    remove: (name) => rm(pathOf(name), { force: true }),
  };

  return {
    logs,
    /** Adds a line to the host's log. Nobody waits for it, and a failure is ignored: the line isn't worth an error. */
    note(message: string, ...data: unknown[]) {
      const record = { data, level: 'info', message: `[host] ${message}`, timestamp: new Date().toISOString() };
      appendFile(own, `${JSON.stringify(record)}\n`, { mode: 0o600 }).catch(() => {});
    },
  };
}
