/**
 * Signs the browser in to the network's proxy, with a login that the page has kept or that the user types into a
 * separate window.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { HostApi, KeptProxyLogin, ProxyLogin } from './api.ts';
import { Bridge } from './bridge.ts';
import type { Pipe } from './pipe.ts';

const PAGE = '/proxy/proxy.html';
const SIZE = { width: 480, height: 440 };
/** How long to wait for the login that the page has kept. The page may have to wait for the system's password store. */
const TIMEOUT_MS = 10_000;
const { env } = process;

/** Whether a flag of the browser, or an environment variable such as `https_proxy`, names a proxy. */
function hasProxy() {
  const isSet = ['all_proxy', 'http_proxy', 'https_proxy'].some((name) => env[name] || env[name.toUpperCase()]);
  return isSet || Boolean(env.DURU_BROWSER_FLAGS?.includes('--proxy-server='));
}

interface Challenge {
  source: 'Server' | 'Proxy';
  /** The address of the server or proxy that asks for a login. */
  origin: string;
  realm: string;
}

/**
 * The host keeps these characters out of the values in the address of the proxy login page. The browser would escape
 * most of them, and `&` would end a value.
 */
const UNFIT = /[^!-~]|["&<>`]/g;

function addressOf({ origin, realm }: Challenge, username = '') {
  const { hostname, port, protocol } = new URL(origin);
  const details = {
    realm: realm.slice(0, 200).replace(UNFIT, '_'),
    host: hostname,
    port: port || (protocol === 'https:' ? '443' : '80'),
    username: username.search(UNFIT) < 0 ? username : '',
    password: '', // the user types the password into the login page, whose address is no safe place for one
  };
  const pairs = Object.entries(details).map(([key, value]) => `${key}=${value}`);
  return `${PAGE}#${pairs.join('&')}`;
}

/**
 * After the user has closed the window for the proxy login, this script in the client's page waits for the next press
 * of a key, a mouse button or the screen. It fails if the page is closed or loaded again before.
 */
const PRESSED = `new Promise((resolve) => {
  for (const name of ['keydown', 'pointerdown']) addEventListener(name, () => resolve(), { capture: true, once: true });
})`;

/**
 * This script resolves when the client's page has loaded, but after three seconds at the latest. The login's window
 * waits for this, because the host could otherwise take it for the client's window.
 */
const LOADED = `new Promise((resolve) => {
  if (document.readyState === 'complete') return resolve();
  addEventListener('load', resolve);
  setTimeout(resolve, 3000);
})`;

interface Options {
  /** The id of the client's page in the DevTools protocol. */
  target: string;
  origin: string;
  /**
   * Is called with the login that the proxy has accepted. The user has typed it, or the page has kept it from an
   * earlier start.
   */
  accepted: (login: KeptProxyLogin) => void;
}

/**
 * If there is a proxy, watches the client's requests until the proxy has accepted a login. From then on, the browser
 * sends this login itself. Call `prepare` for a new window before its first script runs. If this is the window that
 * asks the user for the login, it gets the functions with which it hands over the login.
 */
export async function signInToProxy(pipe: Pipe, { target, origin, accepted }: Options) {
  let remember = (_login: KeptProxyLogin | null) => {};
  const kept = new Promise<KeptProxyLogin | null>((resolve) => (remember = resolve));
  const wishes: HostApi['proxy'] = { remember: async (login) => remember(login) };
  if (!hasProxy()) return { wishes, prepare: () => {} };
  // Watching all requests costs time. So it has a DevTools session of its own, which ends as soon as the proxy has
  // accepted a login.
  const { sessionId: session } = await pipe.send('Target.attachToTarget', { targetId: target, flatten: true });
  /** The ids of the requests that wait for a login. */
  const waiting = new Set<string>();
  /** The login that each request has brought to the proxy, by the request's id. */
  const brought = new Map<string, ProxyLogin>();
  let credentials: ProxyLogin | undefined;
  let lastUsername = '';
  /** The login that the page has kept from an earlier start. Resolves with null once the proxy has refused a login. */
  let remembered: Promise<KeptProxyLogin | null | undefined> | undefined;
  let address = '';
  let view: { session: string; target: string } | undefined;
  let isOpening = false;
  let isDeclined = false;

  const inPage = (expression: string) => pipe.send('Runtime.evaluate', { expression, awaitPromise: true }, session);

  function answer(requestId: string, response: 'Default' | 'CancelAuth' | 'ProvideCredentials', given?: ProxyLogin) {
    const authChallengeResponse = { response, ...given };
    pipe.tell('Fetch.continueWithAuth', { requestId, authChallengeResponse }, session);
  }

  function letPass(given: ProxyLogin) {
    for (const requestId of waiting) {
      brought.set(requestId, given);
      answer(requestId, 'ProvideCredentials', given);
    }
    waiting.clear();
  }

  function giveUp() {
    for (const requestId of waiting) answer(requestId, 'CancelAuth');
    waiting.clear();
  }

  async function ask(challenge: Challenge) {
    if (view || isOpening) return;
    isOpening = true;
    try {
      await inPage(LOADED);
      await inPage(`void open(${JSON.stringify(addressOf(challenge, lastUsername))}, '_blank', 'popup,noopener')`);
    } finally {
      isOpening = false;
      if (!view) giveUp();
    }
  }

  /**
   * The user has closed the login's window. Don't open it again until the user presses something in the client, or
   * loads the client again.
   */
  function decline() {
    isDeclined = true;
    giveUp();
    const endDecline = () => void (isDeclined = false);
    inPage(PRESSED).then(endDecline, endDecline);
  }

  async function meet(requestId: string, challenge: Challenge) {
    // A website has asked for a login, not the proxy. The browser handles that itself.
    if (challenge.source !== 'Proxy') return answer(requestId, 'Default');
    if (isDeclined) return answer(requestId, 'CancelAuth');
    // The request has already brought these credentials, but the proxy asks again. So it has refused them.
    if (credentials && brought.get(requestId) === credentials) {
      credentials = undefined;
      remembered = Promise.resolve(null);
    }
    waiting.add(requestId);
    address = challenge.origin;
    if (!credentials) {
      remembered ??= Promise.race([kept, wait(TIMEOUT_MS, undefined, { ref: false })]);
      const login = await remembered;
      if (login?.proxy === address && !credentials) {
        const { username, password } = login;
        credentials = { username, password };
        lastUsername = username;
      }
    }
    if (credentials) letPass(credentials);
    else await ask(challenge);
  }

  const endListening = pipe.listen(({ method, params, sessionId }) => {
    if (method === 'Target.detachedFromTarget' && params.sessionId === view?.session) {
      view = undefined;
      decline();
    }
    if (sessionId !== session) return;
    if (method === 'Fetch.authRequired') {
      meet(params.requestId, params.authChallenge).catch((error: Error) => console.warn(error.message));
    }
    if (method === 'Fetch.requestPaused') {
      const { requestId, responseStatusCode } = params;
      pipe.tell('Fetch.continueRequest', { requestId }, session);
      if (!responseStatusCode || responseStatusCode === 407 || !brought.has(requestId)) return;
      const login = brought.get(requestId);
      if (login) accepted({ ...login, proxy: address });
      endListening();
      pipe.tell('Target.detachFromTarget', { sessionId: session });
    }
  });
  // Credentials can be added only to requests that are stopped before they are sent. Their responses show whether the
  // proxy has accepted the credentials.
  const patterns = [{ requestStage: 'Request' }, { requestStage: 'Response' }];
  await pipe.send('Fetch.enable', { patterns, handleAuthRequests: true }, session);

  const prepare = (newSession: string, newTarget: string) => {
    if (!isOpening || view) return;
    view = { session: newSession, target: newTarget };
    const proxy = {
      async setProxy(username: string, password: string) {
        credentials = { username, password };
        lastUsername = username;
        view = undefined;
        pipe.tell('Target.closeTarget', { targetId: newTarget });
        letPass(credentials);
      },
      openDevTools: () => pipe.send('Target.openDevTools', { targetId: newTarget }),
    };
    const bridge = new Bridge(pipe, { session: newSession, target: newTarget, origin });
    // `open` and `resize` fail if the window for the login to the proxy is already closed, which does no harm.
    bridge.open({ proxy }, {}).catch(() => {});
    resize(pipe, newTarget).catch(() => {});
  };
  return { wishes, prepare };
}

async function resize(pipe: Pipe, target: string) {
  const { windowId } = await pipe.send('Browser.getWindowForTarget', { targetId: target });
  await pipe.send('Browser.setWindowBounds', { windowId, bounds: SIZE });
}
