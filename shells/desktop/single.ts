/** Allows only one host in each folder `home`. A second start hands its arguments to the running host and ends. */
import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { attempt } from './attempt.ts';
import { readStored, writeStored } from './stored.ts';

/**
 * Returns the address at which the running host hears of later starts. Other users of the computer must not be able to
 * take this address, because they could read the arguments.
 */
export async function address(home: string) {
  mkdirSync(home, { recursive: true, mode: 0o700 });
  if (process.platform !== 'win32') return join(home, 'starts');
  // On Windows, the address isn't a file that the folder protects, but a name that is open to other users. So
  // nobody must be able to guess the name.
  const file = join(home, 'starts.json');
  const known = readStored<unknown>(file, null);
  const name = typeof known === 'string' ? known : randomUUID();
  if (name !== known) await attempt('hearing of later starts', () => writeStored(file, name));
  return `\\\\.\\pipe\\duru-${name}`;
}

/** Frees the address. On Windows, it is no file, and is free as soon as its host has ended. */
const free = (path: string) => process.platform !== 'win32' && rmSync(path, { force: true, recursive: true });

/** Returns null if the text is no list of arguments. */
function argumentsIn(text: string): string[] | null {
  try {
    const args: unknown = JSON.parse(text);
    return Array.isArray(args) && args.every((argument) => typeof argument === 'string') ? args : null;
  } catch {
    return null; // the text is incomplete, or isn't from a start of Duru
  }
}

/** Hands the arguments to the running host. Resolves with false if no host answers. */
const tell = (path: string, args: string[]) =>
  new Promise<boolean>((resolve) => {
    const first = connect(path, () => first.end(JSON.stringify(args), () => resolve(true)));
    first.on('error', () => resolve(false));
  });

/**
 * Makes this process the only host that uses the folder `home`. `launched` is called with the arguments of each
 * later start. If another host already uses the folder, that host gets `args`, and this resolves with false.
 */
export async function claim(home: string, args: string[], launched: (args: string[]) => void): Promise<boolean> {
  const path = await address(home);
  const server = createServer((second) => {
    let text = '';
    second.setEncoding('utf8').on('data', (part: string) => (text += part));
    second.on('end', () => {
      const later = argumentsIn(text);
      if (later) launched(later);
    });
    second.on('error', () => {}); // ignore a second start that ends before it has sent all arguments
  });
  const listen = () =>
    new Promise<void>((resolve, reject) => {
      server.once('error', reject).listen(path, resolve);
    });

  // First try to listen at the address, and only if it is taken, ask whether a host answers there. The other way round,
  // two starts at the same time could both become the running host.
  const isTaken = await listen().then(
    () => false,
    () => true,
  );
  if (isTaken) {
    if (await tell(path, args)) return false;
    await attempt('its old address', () => free(path)); // a host that was killed has left its socket behind
    // Some network drives can't hold sockets. There, a second start doesn't find the first.
    await listen().catch((error: Error) => console.warn(`later starts of Duru will not be noticed: ${error.message}`));
  }
  server.on('error', (error) => console.warn(error.message)).unref();
  process.on('exit', () => free(path));
  return true;
}
