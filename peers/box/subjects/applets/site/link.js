/** How a page of an applet talks to the client around it. */
const client = new URL(document.referrer || location.href).origin;
const waiting = new Map();
const listeners = [];

const send = (message) => parent.postMessage(message, client);

/** Resolves with the acknowledgement: whether it worked, and the answer if there is one. */
export function ask(type, payload) {
  const message_id = crypto.randomUUID();
  send({ message_id, payload, source: 'duru-applet-sdk', type });
  return new Promise((resolve) => waiting.set(message_id, resolve));
}

/** Calls `handle(message)` for all that the client and the box say. What it returns is the answer. */
export const listen = (handle) => listeners.push(handle);

// In one shell, `parent` is no window and sends nothing.
addEventListener('message', ({ data, origin }) => {
  if (origin !== client || (!data.for_message_id && !data.type)) return;
  if (data.for_message_id) {
    waiting.get(data.for_message_id)?.(data);
    waiting.delete(data.for_message_id);
    return;
  }
  const payload = listeners.map((handle) => handle(data)).find((answer) => answer !== undefined);
  const response = payload && {
    message_id: crypto.randomUUID(),
    payload,
    source: 'duru-applet-sdk',
    type: data.type.replace('request', 'response'),
  };
  send({ for_message_id: data.message_id, response, source: 'duru-applet-sdk', success: true });
});
