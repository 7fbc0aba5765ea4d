import { homedir } from 'node:os';
import { join } from 'node:path';
import { configure, withBoxPassword } from '../../config/environment.mjs';
import { claim } from '../desktop/single.ts';
import type { startScripted, Start } from './host.ts';

interface Application extends Pick<Start, 'dist' | 'launch'> {
  name: string;
  start: (start: Start) => ReturnType<typeof startScripted>;
  /**
   * Prepares the start, for example by starting a backend for development. Is called once, before the window opens, and
   * not at all if the application already runs.
   */
  prepare?: () => Promise<unknown>;
}

/**
 * Runs the application until it ends. If it already runs, hands the arguments to the running application and returns.
 */
export async function runScriptedApplication({ dist, launch, name, prepare, start }: Application) {
  const home = process.env.DURU_PROFILE ?? join(homedir(), `.duru-${name}`);
  const running: { host?: Awaited<ReturnType<typeof start>> } = {};
  if (!(await claim(home, launch, (later) => running.host?.launched(later)))) return;
  await prepare?.();
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void running.host?.quit());
  const configured = (page: string) => configure(page, withBoxPassword('production'));
  do running.host = await start({ dist, configure: configured, home, launch: launch.splice(0) });
  while (await running.host.exited);
}
