/**
 * Gives a page of the client its host object, before the page's first script runs.
 * This is plain JavaScript, because the file is sent to the browser as it is.
 */
function giveHost({ channel, origin, info, shell, wishes }) {
  const send = globalThis[channel];
  delete globalThis[channel];
  if (globalThis !== top || location.origin !== origin) return;

  let lastId = 0;
  const waiting = new Map();
  const files = new Map();
  const listeners = new EventTarget();

  function call(wish, ...args) {
    const id = ++lastId;
    return new Promise((resolve, reject) => {
      waiting.set(id, { resolve, reject });
      send(JSON.stringify({ id, wish, args }));
    });
  }

  const host = {
    shell,
    info,
    async pathOf(file) {
      const id = ++lastId;
      files.set(id, file);
      return call('pathOf', id).finally(() => files.delete(id));
    },
    on(name, handler) {
      const listener = (event) => handler(event.detail);
      listeners.addEventListener(name, listener);
      return () => listeners.removeEventListener(name, listener);
    },
  };
  for (const wish of wishes) {
    const [group, name] = wish.split('.');
    (host[group] ??= {})[name] = (...args) => call(wish, ...args);
  }
  for (const group of Object.values(host)) Object.freeze(group);
  Object.defineProperty(globalThis, 'duruHost', { value: Object.freeze(host) });

  /** Whether the client is about to load another page in place of this one. */
  let leaving = false;
  /** Whether the host is closing the page, only to hear its refusal. A reload that the user wants waits until then. */
  let isHeld = false;
  let reloadsLater = false;
  function release() {
    if (isHeld && reloadsLater) location.reload();
    isHeld = false;
    reloadsLater = false;
  }

  // The host calls these functions from outside of the page. The page's own scripts could call them, too, without harm.
  Object.defineProperty(globalThis, channel, {
    value: {
      answer({ id, result, error }) {
        const { resolve, reject } = waiting.get(id);
        waiting.delete(id);
        if (error === undefined) resolve(result);
        else reject(new Error(error));
      },
      raise: (name, detail) => listeners.dispatchEvent(new CustomEvent(name, { detail })),
      file: (id) => files.get(id),
      /** Lets the client decide about a key that a frame has got, as if the user had pressed it in the client's page. */
      async press(key) {
        document.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }));
        // This call overtakes the `beforeunload` event of the reload that the key has begun. A timer doesn't.
        await new Promise((resolve) => setTimeout(resolve));
      },
      /** Lets a reload wait until the page has refused to be closed. Returns false if the page is already being left. */
      holdReloads() {
        if (leaving) return false;
        isHeld = true;
        setTimeout(release, 1000);
        return true;
      },
    },
  });

  if (shell !== 'electron' || !host.window) return;
  // The window's close button only hides the window, so the page refuses to be unloaded, unless it loads another page.
  navigation.addEventListener('navigate', ({ destination, downloadRequest }) => {
    // The client only opens another of its screens, or saves a file, and the page stays loaded.
    if (destination.sameDocument || typeof downloadRequest === 'string') return;
    leaving = true;
    setTimeout(() => (leaving = false), 1000);
  });
  // No `navigate` event precedes the browser's own reload, so the host would take it for the close button and hide the
  // window. Reload by script instead.
  addEventListener('keydown', (event) => {
    // The client has blocked this press of F5 or Control-R, because a reload would end something, such as a share.
    if (event.defaultPrevented) return;
    if (event.key !== 'F5' && !(event.key.toLowerCase() === 'r' && (event.ctrlKey || event.metaKey))) return;
    event.preventDefault();
    if (isHeld) reloadsLater = true;
    else location.reload();
  });
  addEventListener('beforeunload', (event) => {
    if (!leaving) event.preventDefault();
    // The user can still close the window before the other page has come.
    leaving = false;
    setTimeout(release);
  });
}
