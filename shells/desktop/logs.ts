/** The folder of the logs. The client writes its own there, and the host what happens around the client. */
import { appendFile, mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises';
import { createReadStream, createWriteStream } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { crashRecords } from './browser.ts';
import type { HostApi } from './api.ts';
import type { Site } from './site.ts';

/** No separators, so a name never leads out of the folder. */
const NAME = /^[\w-]+\.(render|main|context|tar\.gz|dmp)$/;
/** An archive is a row of blocks of this size. */
const BLOCK = 512;

/** The block in front of a file in an archive. Its numbers are octal texts. */
function headerOf(name: string, size: number, changedAt: number) {
  const header = Buffer.alloc(BLOCK);
  const octal = (number: number, place: number, length: number) =>
    header.write(number.toString(8).padStart(length - 1, '0'), place);
  header.write(name, 0, 100);
  octal(0o600, 100, 8);
  octal(0, 108, 8); // the owner
  octal(0, 116, 8); // and the group
  octal(size, 124, 12);
  octal(Math.floor(changedAt / 1000), 136, 12);
  header.write('        0', 148); // the sum counts as blanks; "0" is an ordinary file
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
    yield Buffer.alloc((BLOCK - (size % BLOCK)) % BLOCK);
  }
  yield Buffer.alloc(2 * BLOCK);
}

/** The records of crashes belong to the logs, and the client sends them, too. */
async function takeCrashes(from: string, folder: string) {
  const names = await readdir(from).catch(() => []);
  const records = names.filter((name) => name.endsWith('.dmp'));
  await Promise.all(records.map((name) => rename(join(from, name), join(folder, name))));
}

export async function createLogs(profile: string, site: Site) {
  const folder = join(profile, 'Logs');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // The application was ended while it packed these.
  const unfinished = (await readdir(folder)).filter((name) => name.endsWith('.part'));
  await Promise.all(unfinished.map((name) => rm(join(folder, name), { force: true })));
  await takeCrashes(crashRecords(profile), folder);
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
      // Half an archive never has the name of a whole one.
      const unfinished = `${path}.part`;
      try {
        await pipeline(
          Readable.from(archive(folder, names)),
          createGzip(),
          createWriteStream(unfinished, { mode: 0o600 }),
        );
        const file = await open(unfinished);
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
    /** Never waits for the disk, and never fails: there is nobody whom a missing line would stop. */
    note(message: string, ...data: unknown[]) {
      const record = { data, level: 'info', message: `[host] ${message}`, timestamp: new Date().toISOString() };
      appendFile(own, `${JSON.stringify(record)}\n`, { mode: 0o600 }).catch(() => {});
    },
  };
}
