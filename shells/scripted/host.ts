/**
 * The common part of the hosts that simulate a phone and a packaged application: a browser that shows the client's
 * page.
 */
import { Bridge } from '../desktop/bridge.ts';
import { openBrowser, ORIGIN } from '../desktop/browser.ts';
import type { Pipe } from '../desktop/pipe.ts';
import { serveSite, type Site } from '../desktop/site.ts';
import { followOrders, scripted } from './script.ts';

const PERMISSIONS = ['audioCapture', 'videoCapture', 'notifications', 'clipboardReadWrite', 'clipboardSanitizedWrite'];

export interface Start {
  /** The folder of the built client. */
  dist: string;
  /** Is called with the HTML of the client's page. Returns it with other settings than those of the build. */
  configure?: (page: string) => string;
  /** The folder in which the application keeps its data. */
  home: string;
  /** The arguments of this start, such as a link. */
  launch: string[];
}

/**
 * The running browser with the client's page. The host of a phone or of a packaged application builds its functions on
 * this.
 */
export interface Device<Events extends object> {
  pipe: Pipe;
  /** The id of the browser's process. */
  pid: number | undefined;
  /** The id of the DevTools session that controls the client's page. */
  session: string;
  target: string;
  site: Site;
  origin: string;
  raise: Bridge<Events>['raise'];
  /** Simulates a restart of the application: closes the browser and starts it again. */
  restart: () => void;
}

interface Application<Events extends object> extends Start {
  shell: 'capacitor' | 'chrome';
  info: object;
  flags: string[];
  /**
   * Returns `wishes`, the functions that the client's page can call, in groups. Also returns handlers for when the user
   * or a test starts the application again or chooses a file.
   */
  create: (device: Device<Events>) => Promise<{
    wishes: object;
    /** Is called when the user starts the application while it already runs. Gets the arguments of the new start. */
    launched: (args: string[]) => void;
    /** Is called when the page asks for the path of a file that the user has chosen. */
    chosen?: (path: string) => Promise<void>;
  }>;
}

export async function startScripted<Events extends object>(application: Application<Events>) {
  const { configure, create, dist, flags, home, info, shell } = application;
  let letIn = () => {};
  const ready = new Promise<void>((resolve) => (letIn = resolve));
  const site = await serveSite({ dist, configure, origin: ORIGIN, ready });
  const browser = await openBrowser({ site, home, flags });
  if (typeof browser === 'string') throw new Error('None of this computer’s browsers can be controlled.');
  const { pipe, end, exited, pid, target, session } = browser;
  const bridge = new Bridge<Events>(pipe, { session, target, origin: ORIGIN });
  const raise: typeof bridge.raise = (name, data) => bridge.raise(name, data);

  let isRestarting = false;
  const restart = () => {
    isRestarting = true;
    void end();
  };

  const device = { pipe, pid, session, target, site, origin: ORIGIN, raise, restart };
  const { chosen, launched, wishes } = await create(device);
  if (chosen) bridge.chosen = chosen;
  const stop = followOrders((order) => {
    if (order.launch) launched(order.launch);
    if (order.raise) void raise(order.raise as keyof Events, (order.data ?? null) as Events[keyof Events]);
  });
  void exited.then(() => {
    stop();
    site.close();
  });

  await pipe.send('Browser.grantPermissions', { permissions: PERMISSIONS, origin: ORIGIN });
  await bridge.open(scripted(wishes), info, shell);
  letIn();
  return {
    /** Resolves when the browser has closed, with true if the application is to start again. */
    exited: exited.then(() => isRestarting),
    launched,
    quit: () => end(),
  };
}
