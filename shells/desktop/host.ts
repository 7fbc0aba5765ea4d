/** Starts the browser that shows the client, and does what the client's page asks for. */
import { markActive } from './active.ts';
import { createAlert } from './alert.ts';
import { attempt } from './attempt.ts';
import { Bridge } from './bridge.ts';
import { fetchByBrowser } from './browser-fetch.ts';
import { openBrowser, ORIGIN, type SteeredBrowser } from './browser.ts';
import { createCapture } from './capture.ts';
import { listDisplays } from './displays.ts';
import { createExtension } from './extension.ts';
import type { HostApi, HostInfo } from './api.ts';
import { createEnding, type Outcome } from './ending.ts';
import { gatherFacts, localAddresses } from './facts.ts';
import { createFiles } from './files.ts';
import { watchKeys } from './keys.ts';
import { watchLeaving } from './leaving.ts';
import { keepInside, openOutside } from './links.ts';
import { watchLoads } from './loads.ts';
import { openAtLogin } from './login.ts';
import { createLogs } from './logs.ts';
import { explainRefusal } from './managed.ts';
import { createMediaServer } from './media-server.ts';
import { newBoxes } from './new-boxes.ts';
import { hearPastedFiles } from './pasted.ts';
import { ports } from './ports.ts';
import { closableWindow, type Presence } from './presence.ts';
import { createPrograms, installedModules } from './programs.ts';
import { signInToProxy } from './proxy.ts';
import { secrets } from './secrets.ts';
import { serveSite, type Site } from './site.ts';
import { watchSleep } from './sleep.ts';
import { info } from './system.ts';
import { createTexts } from './texts.ts';
import { createTray } from './tray.ts';
import { serveFilm } from './films.ts';
import { createUsb } from './usb.ts';
import { clientWindow } from './window.ts';

/** The permissions of the client's page. One call must name them all: the browser refuses those that are missing. */
const PERMISSIONS = [
  'audioCapture',
  'videoCapture',
  'notifications',
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'windowManagement',
  'wakeLockScreen',
];

interface Options {
  /** The folder of the built client. */
  dist: string;
  /**
   * Puts this application's own settings into the HTML of the client's page, in place of the settings from the build.
   * The host calls this before the browser gets the page.
   */
  configure?: (page: string) => string;
  /** The folder in which Duru keeps its data. */
  home: string;
  presence: Presence;
  /**
   * The command-line arguments, such as a link. The client's page reads them once. Only options that begin with
   * `--duru-` stay, for the page that is loaded next.
   */
  launch: string[];
  startReason: HostInfo['startReason'];
}

export interface Host {
  /** Resolves when the browser has ended. */
  outcome: Promise<Outcome>;
  quit: (shutdown?: boolean) => Promise<void>;
  /** Is called when the user starts the application although it runs already. */
  startAgain: () => void;
}

/**
 * Brings the client to its user. For that, the host needs a browser, the pipe to it and the client's page. Whatever else
 * fails (see `attempt`), the client runs without it.
 */
export async function startHost(options: Options): Promise<Host> {
  const { configure, dist, home } = options;
  let letIn = () => {};
  const ready = new Promise<void>((resolve) => (letIn = resolve));
  const site = await serveSite({ dist, configure, origin: ORIGIN, ready });
  const browser = await openBrowser({ site, home }).catch((error: unknown) => {
    site.close();
    throw error;
  });
  if (typeof browser === 'string') return explainRefusal(browser, site, home);
  void browser.exited.then(site.close);
  try {
    const host = await showClient(browser, site, options);
    letIn();
    return host;
  } catch (error) {
    // Without its host, this browser would keep the profile and show an error. Each further start would only add a
    // window to it.
    await browser.end();
    throw error;
  }
}

async function showClient(browser: SteeredBrowser, site: Site, options: Options): Promise<Host> {
  const { home, launch, presence, startReason } = options;
  const { pipe, exited, pid, target, session } = browser;
  const bridge = new Bridge(pipe, { session, target, origin: ORIGIN });
  const own = clientWindow(pipe, { target, session, pid });
  const shown = () => bridge.raise('window.shown', null);
  const { window, close, hideAtStart } = closableWindow({ ...own, presence, shown });
  const showOrHide = await hideAtStart();
  const { logs, note } = await createLogs(home, site, browser.crashReports);
  note('started', { release: info.release, system: info.system });
  const ending = createEnding({ bridge, browser, note, presence, window });
  const countAsClick = () => pipe.send('Runtime.evaluate', { expression: '0', userGesture: true }, session);

  const alert = createAlert(pipe, {
    session,
    origin: ORIGIN,
    acknowledged: (id) => void bridge.raise('acknowledged', id),
  });
  const { files, allowed, open } = createFiles(home, site, (transfer) => void bridge.raise('transfer', transfer), {
    fetchOtherwise: (url) => fetchByBrowser(pipe, browser, url),
  });
  bridge.chosen = open;
  const proxy = await signInToProxy(pipe, {
    target,
    origin: ORIGIN,
    accepted: (login) => void bridge.raise('proxy.accepted', login),
  });
  const { tray, removeTray } = createTray({
    open: () => void window.show().catch((error: Error) => console.warn(error.message)),
    quit: () => void ending.quit(),
    choose: () => void bridge.raise('tray', null),
  });
  const { capture, unmark } = createCapture({ own: own.handle, countAsClick });
  const { programs, stopAll } = createPrograms((event) => void bridge.raise('program', event));
  const { extension, close: closeExtension } = createExtension((event) => void bridge.raise('extension', event));
  const { usb, close: closeUsb } = createUsb((event) => void bridge.raise('usb', event));
  const mediaServer = createMediaServer(ORIGIN);
  const endWatch = watchSleep(() => {
    note('the computer has slept');
    void bridge.raise('woken', null);
  });
  const outcome = exited.then(async (code) => {
    endWatch();
    closeUsb();
    void closeExtension();
    void mediaServer.stop();
    void removeTray();
    alert.hide();
    await unmark();
    await stopAll();
    return ending.outcome(code);
  });

  // The page waits until all of this is done.
  await attempt('rights that need no question', () =>
    pipe.send('Browser.grantPermissions', { permissions: PERMISSIONS, origin: ORIGIN }),
  );
  const windows = await keepInside(pipe, {
    session,
    target,
    origin: ORIGIN,
    prepare(session, target) {
      if (!alert.prepare(session, target)) proxy.prepare(session, target);
    },
    startedAgain: ending.startAgain,
    visits: (address) => void bridge.raise('signIn.visits', address),
  });
  watchLeaving({ bridge, browser, ending, hideWindow: close, presence });
  await watchKeys(pipe, target);
  watchLoads(pipe, { session, target, origin: ORIGIN, countAsClick, note });
  pipe.listen(({ method, params, sessionId }) => {
    if (sessionId !== session) return;
    if (method === 'Page.frameNavigated' && params.frame.id === target)
      own.begin().catch((error: Error) => console.warn(error.message));
    // Stop the programs that the last page has started, because the next page doesn't know them.
    if (method === 'Runtime.executionContextsCleared' || method === 'Inspector.targetCrashed') {
      void stopAll();
      void unmark();
    }
  });

  const api: HostApi = {
    texts: createTexts(home),
    window,
    displays: { list: () => listDisplays(pipe, session) },
    alert: alert.wishes,
    capture,
    extension,
    files,
    logs,
    ports,
    films: {
      serve: ({ host, port, path }) =>
        serveFilm({ host, port, path: allowed(path) }, () => void bridge.raise('film.ended', path), note),
    },
    mediaServer,
    newBoxes,
    secrets,
    proxy: proxy.wishes,
    programs,
    tray,
    usb,
    system: {
      launch: async () => {
        const options = launch.filter((argument) => argument.startsWith('--duru-'));
        return launch.splice(0, launch.length, ...options);
      },
      openOutside,
      openAtLogin,
      markActive,
      facts: gatherFacts,
      addresses: async () => localAddresses(),
      expectSignIn: async (hidden) => windows.expectSignIn(hidden),
      forgetSignIns: windows.forgetSignIns,
      closeSignIns: windows.closeSignIns,
      openDevTools: () => pipe.send('Target.openDevTools', { targetId: target }),
      crash: async () => pipe.tell('Browser.crash'),
      // Answer the page before the application has quit, because the page is gone then.
      quit: async () => void ending.quit(),
      restart: async () => ending.restart(),
      cleanedUp: async () => ending.cleanedUp(),
    },
  };
  await bridge.open(api, { ...info, startReason, modules: installedModules() } satisfies HostInfo);
  await attempt('pasted files', () => hearPastedFiles(pipe, { session, origin: ORIGIN }, open));
  await showOrHide();
  return { outcome, quit: ending.quit, startAgain: ending.startAgain };
}
