/*
 * The packaged browser application shows applets in frames whose pages can't reach the client's window by `parent`.
 * This script runs first in each such page. It sends the page's messages to `parent` through a port that the client
 * provides. `clientOrigin` is declared before this script.
 */
function bridge(clientOrigin) {
  const waiting = [];
  let port;

  const proxy = {
    postMessage(message, _targetOrigin, transfer = []) {
      if (port) port.postMessage(message, transfer);
      else waiting.push([message, transfer]);
    },
  };
  const replace = (name) => Object.defineProperty(window, name, { configurable: true, get: () => proxy });
  try {
    replace('parent');
  } catch (error) {
    console.error('[duru-bridge]', error);
  }
  try {
    replace('top');
  } catch {
    // Browsers don't allow to replace `top`.
  }

  // Accept a port only from the client. Otherwise a frame in the page could send its own port, and read all messages.
  addEventListener('message', ({ data, origin, ports, source }) => {
    if (source === window || origin !== clientOrigin || data?.__duru_bridge !== 'init') return;
    port = ports[0];
    if (port) for (const [message, transfer] of waiting.splice(0)) port.postMessage(message, transfer);
  });
}

// This script can't change the page's own `window`, although it shares the document. A script element in the page can.
const script = document.createElement('script');
script.textContent = `(${bridge})(${JSON.stringify(clientOrigin)})`;
(document.head ?? document.documentElement ?? document).append(script);
script.remove();
