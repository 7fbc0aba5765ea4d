/**
 * Lets the page do other work. A timer would make this last a second while the page is hidden. Later, browsers even hold
 * up timers for a minute there if each one is begun by the one before. One that is begun after this doesn't count as such.
 */
export const nextTurn = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
