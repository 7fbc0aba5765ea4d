/** One host a profile: a second start hands its arguments to the first and ends. */
import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { readStored, writeStored } from './stored.ts';

/** Only the profile's owner can write there. Elsewhere, others could take this place and read what a start is told. */
function address(profile: string) {
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  if (process.platform !== 'win32') return join(profile, 'starts');
  // On Windows such addresses are no files, so it must be one that nobody can guess.
  const file = join(profile, 'starts.json');
  const known = readStored<unknown>(file, null);
  const name = typeof known === 'string' ? known : randomUUID();
  if (name !== known) writeStored(file, name);
  return `\\\\.\\pipe\\duru-${name}`;
}

/** Null for anything but a list of arguments. */
function argumentsIn(text: string): string[] | null {
  try {
    const args: unknown = JSON.parse(text);
    return Array.isArray(args) && args.every((argument) => typeof argument === 'string') ? args : null;
  } catch {
    return null; // somebody looked whether the place is taken, or ended before they had said everything
  }
}

/** False when nobody answers at this address. */
const tell = (path: string, args: string[]) =>
  new Promise<boolean>((resolve) => {
    const first = connect(path, () => first.end(JSON.stringify(args), () => resolve(true)));
    first.on('error', () => resolve(false));
  });

/** False when another host runs already; it has been told of this start. */
export async function claim(profile: string, args: string[], launched: (args: string[]) => void): Promise<boolean> {
  const path = address(profile);
  const server = createServer((second) => {
    let text = '';
    second.setEncoding('utf8').on('data', (part: string) => (text += part));
    second.on('end', () => {
      const later = argumentsIn(text);
      if (later) launched(later);
    });
    second.on('error', () => {}); // it ended before it had said everything
  });
  const listen = () =>
    new Promise<void>((resolve, reject) => {
      server.once('error', reject).listen(path, resolve);
    });

  // In this order, two starts at once can't both be the first.
  const isTaken = await listen().then(
    () => false,
    () => true,
  );
  if (isTaken) {
    if (await tell(path, args)) return false;
    rmSync(path, { force: true }); // left behind by a host that was killed
    // Some network drives hold no sockets. There, a second start is on its own.
    await listen().catch((error: Error) => console.warn(`other starts are not heard: ${error.message}`));
  }
  server.on('error', (error) => console.warn(error.message)).unref();
  process.on('exit', () => rmSync(path, { force: true }));
  return true;
}
