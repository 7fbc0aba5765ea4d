/*
 * Runs first in each page of an applet that stands in a guest view of the packaged browser app. Such a page can't reach
 * the client's window through `parent`, so whatever it posts there goes through a port that the client hands in.
 * `clientOrigin` is declared before this script.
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
    // Browsers allow no other one.
  }

  // Frames inside the page could hand in a port of their own, and hear all that it says.
  addEventListener('message', ({ data, origin, ports, source }) => {
    if (source === window || origin !== clientOrigin || data?.__duru_bridge !== 'init') return;
    port = ports[0];
    if (port) for (const [message, transfer] of waiting.splice(0)) port.postMessage(message, transfer);
  });
}

// This script shares the document with the page, but not its global names. A script element belongs to the page.
const script = document.createElement('script');
script.textContent = `(${bridge})(${JSON.stringify(clientOrigin)})`;
(document.head ?? document.documentElement ?? document).append(script);
script.remove();
