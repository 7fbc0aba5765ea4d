/** One host a user: a second start hands its arguments to the first and ends. */
import { createHash } from 'node:crypto';
import { unlink } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

function address(profile: string) {
  const name = `duru-${createHash('sha256').update(profile).digest('hex').slice(0, 16)}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(process.env.XDG_RUNTIME_DIR ?? tmpdir(), name);
}

/** False when another host runs already; it has been told of this start. */
export async function claim(profile: string, args: string[], launched: (args: string[]) => void): Promise<boolean> {
  const path = address(profile);
  const told = await new Promise<boolean>((resolve) => {
    const first = connect(path, () => first.end(JSON.stringify(args), () => resolve(true)));
    first.on('error', () => resolve(false));
  });
  if (told) return false;

  if (process.platform !== 'win32') await unlink(path).catch(() => {}); // left behind by a host that was killed
  const server: Server = createServer((second) => {
    let text = '';
    second.setEncoding('utf8').on('data', (part: string) => (text += part));
    second.on('end', () => launched(JSON.parse(text)));
    second.on('error', () => {}); // it ended before it had said everything
  });
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(path, resolve));
  server.unref();
  return true;
}
