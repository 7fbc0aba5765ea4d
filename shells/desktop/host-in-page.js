/**
 * Runs in every document before its first script, and gives the client's own page its host object.
 * Plain JavaScript, because it is sent to the browser as it stands here.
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

  // The host's way back into the page. Scripts of the page could call it too, and would only fool themselves.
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
  // Closing the client's window only hides it, so the page asks to stay, unless it is going elsewhere by itself.
  let leaving = false;
  navigation.addEventListener('navigate', ({ destination }) => {
    if (destination.sameDocument) return; // another screen of the client
    leaving = true;
    setTimeout(() => (leaving = false), 1000);
  });
  // The browser's own reload says nothing beforehand, so the page does it in its place.
  addEventListener('keydown', (event) => {
    if (event.defaultPrevented) return; // the client has something to lose
    if (event.key !== 'F5' && !(event.key.toLowerCase() === 'r' && (event.ctrlKey || event.metaKey))) return;
    event.preventDefault();
    location.reload();
  });
  // These keys open windows of the browser itself: new tabs, its history, its help.
  addEventListener('keydown', (event) => {
    const isOrder = info.system === 'mac' ? event.metaKey : event.ctrlKey;
    if (event.key === 'F1' || (isOrder && /^[hjnotu]$/i.test(event.key))) event.preventDefault();
  });
  addEventListener('beforeunload', (event) => {
    if (!leaving) event.preventDefault();
  });
}
