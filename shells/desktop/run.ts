import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { configure, withBoxPassword } from '../../config/environment.mjs';
import type { HostInfo } from './api.ts';
import { findBrowsers } from './browsers.ts';
import { downloadsFolder } from './folders.ts';
import { startHost, type Host } from './host.ts';
import { AT_LOGIN } from './login.ts';
import { registerScheme } from './scheme.ts';
import { claim } from './single.ts';

const profile = process.env.DURU_PROFILE ?? join(homedir(), '.duru');

interface Application {
  /** The folder of the built client. */
  dist: string;
  /** The arguments of this start, such as a link. */
  launch: string[];
  /**
   * Prepares the start, for example by starting a backend for development. Is called once, before the window opens, and
   * not at all if the application already runs.
   */
  prepare?: () => Promise<unknown>;
}

/**
 * The pause before a browser that has crashed is started again. It doubles with each crash, up to `longest`. After the
 * browser has run for more than `CALM_MS`, it is `first` again.
 */
const PAUSE_MS = { first: 1000, longest: 300_000 };
const CALM_MS = 3_600_000;

/**
 * Runs the desktop application until it ends. If it already runs, hands the arguments to the running application and
 * returns.
 */
export async function runDesktop({ dist, launch, prepare }: Application) {
  let host: Host | undefined;
  let isEnding = false;
  let endPause = () => {};
  const isFirst = await claim(profile, launch, (later) => {
    launch.splice(0, launch.length, ...launch.filter((argument) => argument !== AT_LOGIN), ...later);
    host?.startAgain();
    endPause();
  });
  if (!isFirst) return;
  findBrowsers();

  await prepare?.();
  registerScheme().catch((error: Error) => console.warn(`links don’t open Duru: ${error.message}`));
  const quit = (shutdown?: boolean) => {
    isEnding = true;
    void host?.quit(shutdown);
    endPause();
  };
  for (const signal of ['SIGINT', 'SIGHUP'] as const) process.on(signal, () => quit());
  // The system sends this signal when it shuts down.
  process.on('SIGTERM', () => quit(true));
  const configured = (page: string) => configure(page, withBoxPassword('production'));
  let startReason: HostInfo['startReason'] = launch.includes(AT_LOGIN) ? 'login' : 'user';
  let pause = 0;
  while (!isEnding) {
    const began = Date.now();
    const downloads = downloadsFolder();
    let code: number | null = null;
    try {
      host = await startHost({ dist, configure: configured, profile, downloads, launch, startReason });
      if (isEnding) void host.quit();
      code = await host.exited;
    } catch (error) {
      console.warn(`Duru could not start: ${(error as Error).message}`);
    }
    const restarts = host?.restarts();
    if (!restarts && host?.isHidden() && !launch.includes(AT_LOGIN)) launch.push(AT_LOGIN);
    host = undefined;
    startReason = restarts ? 'restart' : 'crash';
    if (restarts) continue;
    // The browser has closed normally, so the application ends, too.
    if (code === 0) return;
    pause = Date.now() - began > CALM_MS || pause === 0 ? PAUSE_MS.first : Math.min(2 * pause, PAUSE_MS.longest);
    await Promise.race([wait(pause), new Promise<void>((resolve) => (endPause = resolve))]);
  }
}
