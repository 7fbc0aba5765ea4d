/** Connects an applet's page with the client, in whose frame it runs. */
const client = new URL(document.referrer || location.href).origin;
const waiting = new Map();
const listeners = [];

const send = (message) => parent.postMessage(message, client);

/** Sends a request to the client. Resolves with its acknowledgement: whether it worked, and the answer if any. */
export function ask(type, payload) {
  const message_id = crypto.randomUUID();
  send({ message_id, payload, source: 'duru-applet-sdk', type });
  return new Promise((resolve) => waiting.set(message_id, resolve));
}

/** Calls `handle(message)` for each message from the client or the box, and sends back what `handle` returns. */
export const listen = (handle) => listeners.push(handle);

// Check the origin, and not whether `parent` is the source: in one shell, `parent` is no real window.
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
