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
    },
  });

  if (shell !== 'electron' || !host.window) return;
  // The window's close button only hides the window, so the page refuses to be unloaded, unless it loads another page.
  let leaving = false;
  navigation.addEventListener('navigate', ({ destination, downloadRequest }) => {
    // The client only opens another of its screens, or saves a file, and the page stays loaded.
    if (destination.sameDocument || typeof downloadRequest === 'string') return;
    leaving = true;
    setTimeout(() => (leaving = false), 1000);
  });
  addEventListener('beforeunload', (event) => {
    if (!leaving) event.preventDefault();
    // The user can still close the window before the other page has come.
    leaving = false;
  });
}
