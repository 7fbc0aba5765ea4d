import { homedir } from 'node:os';
import { join } from 'node:path';
import { configure, withBoxPassword } from '../../config/environment.mjs';
import type { HostInfo } from './api.ts';
import { downloadsFolder } from './folders.ts';
import { startHost, type Host } from './host.ts';
import { AT_LOGIN } from './login.ts';
import { claim } from './single.ts';

const profile = process.env.DURU_PROFILE ?? join(homedir(), '.duru');

interface Application {
  /** The folder of the built client. */
  dist: string;
  /** The arguments of this start, such as a link. */
  launch: string[];
  /** Runs before the window opens, unless the application runs already. */
  prepare?: () => Promise<unknown>;
}

/** Runs the desktop application until the user quits. If it runs already, that one comes forward and gets the arguments. */
export async function runDesktop({ dist, launch, prepare }: Application) {
  let host: Host | undefined;
  const isFirst = await claim(profile, launch, (later) => {
    launch.push(...later);
    host?.startAgain();
  });
  if (!isFirst) return;

  await prepare?.();
  for (const signal of ['SIGINT', 'SIGHUP'] as const) process.on(signal, () => void host?.quit());
  // A system that shuts down ends its programs by this one.
  process.on('SIGTERM', () => void host?.quit(true));
  let startReason: HostInfo['startReason'] = launch.includes(AT_LOGIN) ? 'login' : 'user';
  // A browser that dies under the client is started again. One that ends well was told to.
  for (let tries = 0; tries < 3;) {
    const configured = (page: string) => configure(page, withBoxPassword('production'));
    const downloads = downloadsFolder();
    host = await startHost({ dist, configure: configured, profile, downloads, launch, startReason });
    const code = await host.exited;
    startReason = 'restart';
    if (host.restarts()) continue;
    if (code === 0) return;
    startReason = 'crash';
    tries++;
  }
}
