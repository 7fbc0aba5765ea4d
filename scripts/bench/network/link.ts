import { execFileSync, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { connect, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

const FAR_SIDE = fileURLToPath(new URL('far-side.ts', import.meta.url));

/** Each way: 2 Mbit/s with a short queue, 5 % loss, and half of the 150 ms that an answer takes. */
const BAD = ['bandwidth 250000', 'chanbufsize 60000', 'loss 5', 'delay 75'];

/**
 * Makes a second network, to which only a bad line leads. Returns a program that runs the browser there. Only what goes
 * over WebRTC takes the bad line; the servers at these addresses are reached as if they ran beside the browser. Lines
 * that are open at the same time need different numbers.
 */
export async function openBadLink(browser: string, addresses: string[], number: number) {
  const [nearDevice, farDevice] = [`duru-near-${number}`, `duru-far-${number}`];
  const [nearIp, farIp] = [`10.77.${number}.1`, `10.77.${number}.2`];
  const folder = await mkdtemp(join(tmpdir(), 'line-'));
  const far = fork(FAR_SIDE, { execArgv: ['-n', process.execPath, '--import', 'tsx'], execPath: 'unshare' });
  const inFar = ['-t', String(far.pid), '-n'];
  const programs = Object.entries({ near: nearDevice, far: farDevice }).map(([side, device]) =>
    spawn('vde_switch', ['-s', join(folder, side), '-t', device], { stdio: ['pipe', 'ignore', 'inherit'] }),
  );
  while (!existsSync(join(folder, 'near/ctl')) || !existsSync(join(folder, 'far/ctl'))) await wait(50);

  far.on('message', (address: { host: string; port: number }, socket?: Socket) => {
    if (!socket) return;
    const server = connect(address.port, address.host);
    for (const [end, other] of [
      [socket, server],
      [server, socket],
    ] as const) {
      end.on('error', () => other.destroy());
      end.pipe(other);
    }
  });
  for (const address of addresses) {
    const { hostname, port } = new URL(address);
    far.send({ host: hostname, port: Number(port) });
    await once(far, 'message');
  }

  const configure = (command: string) => execFileSync('ip', command.split(' '));
  const configureFar = (command: string) => execFileSync('nsenter', [...inFar, 'ip', ...command.split(' ')]);
  configure(`link set ${farDevice} netns ${far.pid}`);
  configure(`address add ${nearIp}/24 dev ${nearDevice}`);
  configure(`link set ${nearDevice} up`);
  configureFar('link set lo up');
  configureFar(`address add ${farIp}/24 dev ${farDevice}`);
  configureFar(`link set ${farDevice} up`);
  configureFar(`route add default via ${nearIp}`);

  const control = join(folder, 'control');
  const sides = `${join(folder, 'near')}:${join(folder, 'far')}`;
  programs.push(spawn('wirefilter', ['-v', sides, '-M', control], { stdio: ['pipe', 'ignore', 'inherit'] }));
  while (!existsSync(control)) await wait(50);
  const line = connect(control);
  line.resume();
  /** The program reads only the first command of those that come together, so give it time for each. */
  const set = async (value: string) => {
    line.write(`${value}\n`);
    await wait(100);
  };
  for (const value of BAD) await set(value);

  const launcher = join(folder, 'browser');
  await writeFile(launcher, `#!/bin/sh\nexec nsenter ${inFar.join(' ')} '${browser}' "$@"\n`);
  await chmod(launcher, 0o755);

  return {
    launcher,
    /** Lets nothing through for a while. */
    interrupt: async (timeMs: number) => {
      await set('loss 100');
      await wait(timeMs);
      await set('loss 5');
    },
    close: async () => {
      line.destroy();
      far.kill();
      for (const program of programs) program.kill('SIGKILL'); // they would print that they end
      await rm(folder, { force: true, recursive: true });
    },
  };
}
