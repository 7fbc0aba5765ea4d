import { execFile } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { configure, withBoxPassword } from '../../config/environment.mjs';
import type { HostInfo } from './api.ts';
import { Handover } from './browser.ts';
import { findBrowsers } from './browsers.ts';
import type { Outcome } from './ending.ts';
import { findHome } from './home.ts';
import { startHost, type Host } from './host.ts';
import { AT_LOGIN } from './login.ts';
import { outliveFailures } from './outlive.ts';
import type { Presence } from './presence.ts';
import { registerScheme } from './scheme.ts';
import { claim } from './single.ts';
import { info } from './system.ts';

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
 * A Mac that shuts down also ends the browser of a closed window, and a new one would hold that up. Another program can
 * still stop the shutdown, so a new one follows after this time.
 */
const SHUTDOWN_MS = 60_000;
/** How often the application looks during a pause whether its user's session still goes on. */
const LOOK_EVERY_MS = 1000;
const DISPLAY_MS = 5000;

/**
 * Resolves with whether the user's session still has its X server. On Linux, programs can outlive their session. The next
 * session has another X server, in which they can't open a window.
 */
const hasDisplay = () =>
  new Promise<boolean>((resolve) => {
    if (process.platform !== 'linux' || !process.env.DISPLAY) return resolve(true);
    // Only this exit code means that there is no server. `xprop` can also be missing, or take too long.
    execFile('xprop', ['-root', 'WM_NAME'], { timeout: DISPLAY_MS }, (error) => resolve(error?.code !== 1));
  });

/**
 * Runs the desktop application until it ends. If it already runs, hands the arguments to the running application and
 * returns.
 */
export async function runDesktop({ dist, launch, prepare }: Application) {
  const isLogin = launch.includes(AT_LOGIN);
  /** What the client's page hasn't read yet. */
  const args = launch.filter((argument) => argument !== AT_LOGIN);
  const presence: Presence = { isHidden: isLogin };
  let host: Host | undefined;
  let isEnding = false;
  let endPause = () => {};
  const home = await findHome(isLogin);
  const isFirst = await claim(home, launch, (later) => {
    if (later.includes(AT_LOGIN)) return; // the user has opened the application before the system did
    args.push(...later);
    presence.isHidden = false;
    isEnding = false; // if the application is just ending, it starts again afterwards
    host?.startAgain();
    endPause();
  });
  if (!isFirst) return;
  findBrowsers();

  await prepare?.();
  outliveFailures();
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
  let startReason: HostInfo['startReason'] = isLogin ? 'login' : 'user';
  let pause = 0;
  while (!isEnding) {
    const began = Date.now();
    // The user can open or end the application while this start is still under way. If it fails, no pause follows then.
    const wish = new Promise<boolean>((resolve) => (endPause = () => resolve(true)));
    let outcome: Outcome = 'crash';
    try {
      host = await startHost({ dist, configure: configured, home, launch: args, presence, startReason });
      if (isEnding) void host.quit();
      outcome = await host.outcome;
    } catch (error) {
      console.warn(`Duru could not start: ${(error as Error).message}`);
      if (error instanceof Handover) return;
    }
    const mayShutDown = info.system === 'mac' && presence.isHidden && host !== undefined;
    host = undefined;
    if (outcome === 'over') return;
    startReason = outcome;
    if (outcome === 'restart') continue;
    pause = Date.now() - began > CALM_MS || pause === 0 ? PAUSE_MS.first : Math.min(2 * pause, PAUSE_MS.longest);
    let isWanted = false;
    for (let left = mayShutDown ? SHUTDOWN_MS : pause; left > 0 && !isWanted; left -= LOOK_EVERY_MS) {
      // If the session has ended, end too. Otherwise, the next session's start would hand over to this application.
      if (!(await hasDisplay())) return;
      isWanted = await Promise.race([wait(LOOK_EVERY_MS, false), wish]);
    }
  }
}
