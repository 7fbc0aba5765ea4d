/** Starts the browser that shows the client, and does what the client's page asks for. */
import { setTimeout as wait } from 'node:timers/promises';
import { markActive } from './active.ts';
import { createAlert } from './alert.ts';
import { attempt } from './attempt.ts';
import { Bridge } from './bridge.ts';
import { openBrowser, ORIGIN, type SteeredBrowser } from './browser.ts';
import { createCapture } from './capture.ts';
import { listDisplays } from './displays.ts';
import { createExtension } from './extension.ts';
import type { HostApi, HostInfo } from './api.ts';
import { gatherFacts, localAddresses } from './facts.ts';
import { createFiles } from './files.ts';
import { downloadsFolder } from './folders.ts';
import { watchKeys } from './keys.ts';
import { keepInside, openOutside } from './links.ts';
import { watchLoads } from './loads.ts';
import { openAtLogin } from './login.ts';
import { createLogs } from './logs.ts';
import { explainRefusal } from './managed.ts';
import { createMediaServer } from './media-server.ts';
import { newBoxes } from './new-boxes.ts';
import { hearPastedFiles } from './pasted.ts';
import { ports } from './ports.ts';
import { createPrograms, installedModules } from './programs.ts';
import { signInToProxy } from './proxy.ts';
import { watchPulse } from './pulse.ts';
import { secrets } from './secrets.ts';
import { serveSite, type Site } from './site.ts';
import { watchSleep } from './sleep.ts';
import { info } from './system.ts';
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
/** When the application quits, the client first has this time for its last work. */
const CLEAN_UP_MS = 10_000;
/** Then the browser writes to the disk what the page has stored in its last seconds. A busy computer needs long. */
const LAST_WRITES_MS = 10_000;
/** Where the window can't be hidden, it is minimised. This is how often to check whether the user has restored it. */
const LOOK_EVERY_MS = 500;
/** If the window shows a page other than the client's, the host loads the client again after this time. */
const FOREIGN_MS = 500;

/** What outlives the browser, because the application can start another one. */
export interface Presence {
  /** Whether the window is hidden, because the user has closed it or because the application was opened at login. */
  isHidden: boolean;
}

interface Options {
  /** The folder of the built client. */
  dist: string;
  /**
   * Puts this application's own settings into the HTML of the client's page, in place of the settings from the build.
   * The host calls this before the browser gets the page.
   */
  configure?: (page: string) => string;
  profile: string;
  presence: Presence;
  /**
   * The command-line arguments, such as a link. The client's page reads them once. Only options that begin with
   * `--duru-` stay, for the page that is loaded next.
   */
  launch: string[];
  startReason: HostInfo['startReason'];
}

export interface Host {
  /** Resolves when the browser has ended, with whether somebody wanted the application to end with it. */
  exited: Promise<boolean>;
  quit: (shutdown?: boolean) => Promise<void>;
  /** Whether the application is to start again after it has ended. */
  restarts: () => boolean;
  /** Is called when the user starts the application although it runs already. */
  startAgain: () => void;
}

/**
 * Brings the client to its user. For that, the host needs a browser, the pipe to it and the client's page. Whatever else
 * fails (see `attempt`), the client runs without it.
 */
export async function startHost(options: Options): Promise<Host> {
  const { configure, dist, presence, profile } = options;
  let letIn = () => {};
  const ready = new Promise<void>((resolve) => (letIn = resolve));
  const site = await serveSite({ dist, configure, origin: ORIGIN, ready });
  /** The user has closed the window before the client was there. The next browser starts with a hidden one. */
  const closed = () => void (presence.isHidden = true);
  const browser = await openBrowser({ site, profile, closed }).catch((error: unknown) => {
    site.close();
    throw error;
  });
  if (typeof browser === 'string') return explainRefusal(browser, site, profile);
  void browser.exited.then(site.close);
  try {
    const host = await showClient(browser, site, options);
    letIn();
    return host;
  } catch (error) {
    const isOpen = await browser.pipe.send('Target.getTargetInfo', { targetId: browser.target }).catch(() => false);
    // Without its host, this browser would keep the profile and show an error. Each further start would only add a
    // window to it.
    await browser.end();
    if (!isOpen && (await browser.exited) === 0) closed();
    throw error;
  }
}

async function showClient(browser: SteeredBrowser, site: Site, options: Options): Promise<Host> {
  const { launch, presence, profile, startReason } = options;
  const { pipe, exited, pid, end: closeBrowser, target, session } = browser;
  const bridge = new Bridge(pipe, { session, target, origin: ORIGIN });
  const hangs = watchPulse(pipe, session);
  const { window, begin, handle } = clientWindow(pipe, { target, session, pid });
  const startsHidden = presence.isHidden;
  if (startsHidden) await attempt('a hidden window', window.hide); // before the window shows anything
  /** Is false for a window that is hidden. Only where no window can be hidden, it is minimised. */
  const isMinimised = () =>
    window.state().then(
      ({ state }) => state === 'minimized',
      () => false,
    );
  const startsMinimised = startsHidden && (await isMinimised());
  const alert = createAlert(pipe, {
    session,
    origin: ORIGIN,
    acknowledged: (id) => void bridge.raise('acknowledged', id),
  });
  const { files, allowed, open } = createFiles(profile, site, (transfer) => void bridge.raise('transfer', transfer));
  bridge.chosen = open;
  const { logs, note } = await createLogs(profile, site);
  note('started', { release: info.release, system: info.system });
  const proxy = await signInToProxy(pipe, {
    target,
    origin: ORIGIN,
    accepted: (login) => void bridge.raise('proxy.accepted', login),
  });
  const { tray, removeTray } = createTray({
    open: () => void api.window.show().catch((error: Error) => console.warn(error.message)),
    quit: () => void quit(),
    choose: () => void bridge.raise('tray', null),
  });
  const { programs, stopAll } = createPrograms((event) => void bridge.raise('program', event));
  const { extension, close: closeExtension } = createExtension((event) => void bridge.raise('extension', event));
  const { usb, close: closeUsb } = createUsb((event) => void bridge.raise('usb', event));
  const mediaServer = createMediaServer(ORIGIN);
  const endWatch = watchSleep(() => {
    note('the computer has slept');
    void bridge.raise('woken', null);
  });
  const ended = exited.then(async (code) => {
    endWatch();
    closeUsb();
    void closeExtension();
    void mediaServer.stop();
    void removeTray();
    alert.hide();
    await unmark();
    await stopAll();
    // At the end of a Windows session, the browser ends by itself without closing the page first.
    return !isLost && (Boolean(ending) || (info.system === 'windows' && code === 0));
  });

  const openClient = () => pipe.tell('Page.navigate', { url: `${ORIGIN}/` }, session);
  const countAsClick = () => pipe.send('Runtime.evaluate', { expression: '0', userGesture: true }, session);
  const { capture, unmark } = createCapture({ own: handle, countAsClick });
  let cleanedUp = () => {};
  let ending: Promise<void> | undefined;
  let restarts = false;
  /** Whether the browser has closed the client's page, for which nobody had asked. */
  let isLost = false;

  const api: HostApi = {
    window: {
      ...window,
      async show() {
        presence.isHidden = false;
        await window.show();
        await bridge.raise('window.shown', null);
      },
      isClosed: async () => presence.isHidden,
    },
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
      forgetSignIns: () => windows.forgetSignIns(),
      closeSignIns: () => windows.closeSignIns(),
      openDevTools: () => pipe.send('Target.openDevTools', { targetId: target }),
      crash: async () => pipe.tell('Browser.crash'),
      // Answer the page before the application has quit, because the page is gone then.
      quit: async () => void quit(),
      restart: async () => {
        restarts = true;
        void quit();
      },
      cleanedUp: async () => cleanedUp(),
    },
  };

  async function hide() {
    presence.isHidden = true;
    await window.hide();
    // Only on an X server can the window be hidden. Elsewhere it is minimised, and the user can restore it without the
    // host, so check regularly whether that has happened.
    if (!handle()) noticeReturn().catch((error: Error) => console.warn(error.message));
  }

  async function noticeReturn() {
    do await wait(LOOK_EVERY_MS, undefined, { ref: false });
    while ((await window.state()).state === 'minimized');
    if (presence.isHidden) await api.window.show();
  }

  /**
   * Runs after each page load. If the page isn't the client's, loads the client again: the browser's error page, for
   * example, would get no alerts and no links.
   */
  async function welcome() {
    const expression = 'document.querySelector("meta[name^=duru]") !== null';
    const { result } = await pipe.send('Runtime.evaluate', { expression }, session);
    if (result.value) {
      // When the user closes the window, the client's `beforeunload` must be able to keep the page open. Browsers allow
      // that only after the user has pressed something in the page, so the host pretends a press.
      await countAsClick();
      loads.freeCloseButton();
      return;
    }
    note('the window shows another page');
    await wait(FOREIGN_MS, undefined, { ref: false });
    openClient();
  }

  async function end(shutdown: boolean) {
    const done = new Promise<void>((resolve) => (cleanedUp = resolve));
    note('quitting', { shutdown });
    // Hide the window at once, because the client and the browser can need some seconds to end.
    window.hide().catch((error: Error) => console.warn(error.message));
    void bridge.raise('quitting', { shutdown });
    await Promise.race([done, exited, wait(CLEAN_UP_MS, undefined, { ref: false })]);
    await closeBrowser(LAST_WRITES_MS);
  }

  /** Quits the application. The client can end its share first, but has only some seconds for that. */
  const quit = (shutdown = false) => (ending ??= end(shutdown));

  /**
   * Ends a page that hangs, by starting the whole browser again. The browser doesn't let the host end only the page
   * while a reload waits for it. And if the user has tried to close the window, that would still happen then.
   */
  async function reviveHanging() {
    if (!(await hangs()) || ending) return;
    note('the page hangs');
    restarts = true;
    ending = closeBrowser();
  }

  /**
   * Is called when the user starts the application although it runs already. Shows the window. If the application is
   * just quitting, it starts again afterwards.
   */
  function startAgain() {
    if (ending) return void (restarts = true);
    api.window.show().catch((error: Error) => console.warn(error.message));
    void bridge.raise('launched', null);
    reviveHanging().catch((error: Error) => console.warn(error.message));
  }

  /**
   * Is called when the browser has closed the client's page. If the user closes the window while the page is being
   * loaded, the page can't keep it open. Alerts must still reach the user, so the application starts again, hidden.
   */
  function lose() {
    if (ending) return;
    note('the page was closed');
    isLost = true;
    presence.isHidden ||= !loads.hasAsked();
    ending = closeBrowser(LAST_WRITES_MS);
  }

  const loads = watchLoads(pipe, { session, target, isLeaving: () => keys.isLeaving() });
  pipe.listen(({ method, params, sessionId }) => {
    if (method === 'Target.targetDestroyed' && params.targetId === target) lose();
    if (sessionId !== session) return;
    if (method === 'Page.frameNavigated' && params.frame.id === target)
      begin().catch((error: Error) => console.warn(error.message));
    if (method === 'Page.javascriptDialogOpening' && params.type === 'beforeunload') {
      const reason = keys.whyLeave();
      const isOwn = loads.hasAsked();
      // A frame, such as a message's form, doesn't keep the client from loading another page.
      const accept = Boolean(ending) || (reason === 'wanted' && !isOwn);
      pipe.tell('Page.handleJavaScriptDialog', { accept }, session);
      if (accept || isOwn || reason === 'key') return;
      hide().catch((error: Error) => console.warn(error.message));
      void bridge.raise('window.closed', null);
    }
    if (method === 'Page.loadEventFired') welcome().catch((error: Error) => console.warn(error.message));
    // Stop the programs that the last page has started, because the next page doesn't know them.
    if (method === 'Runtime.executionContextsCleared' || method === 'Inspector.targetCrashed') {
      void stopAll();
      void unmark();
    }
    if (method === 'Inspector.targetCrashed') {
      note('the page has crashed');
      openClient();
    }
  });

  // The page waits until all of this is done.
  await attempt('rights that need no question', () =>
    pipe.send('Browser.grantPermissions', { permissions: PERMISSIONS, origin: ORIGIN }),
  );
  await attempt('the folder for downloads', () =>
    pipe.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: downloadsFolder() }),
  );
  const windows = await keepInside(pipe, {
    session,
    target,
    origin: ORIGIN,
    prepare(session, target) {
      if (!alert.prepare(session, target)) proxy.prepare(session, target);
    },
    visits: (address) => void bridge.raise('signIn.visits', address),
  });
  const keys = await watchKeys(pipe, { session, target, press: (key) => bridge.press(key) });
  await bridge.open(api, { ...info, startReason, modules: installedModules() } satisfies HostInfo);
  await attempt('pasted files', () => hearPastedFiles(pipe, { session, origin: ORIGIN }, open));

  // The user may have restored the window while the client was loading.
  if (startsMinimised && !(await isMinimised())) presence.isHidden = false;
  if (presence.isHidden) await attempt('a hidden window', hide);
  else if (startsHidden) await window.show(); // the user has started the application again in the meantime
  return { exited: ended, quit, restarts: () => restarts, startAgain };
}
