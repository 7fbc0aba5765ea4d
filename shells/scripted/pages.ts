/**
 * Opens a page in its own window, runs the caller's scripts in it, and reports when it loads or closes. The phone's
 * in-app browser and the phone's encoder are such pages.
 */
import type { Pipe } from '../desktop/pipe.ts';

interface Handlers {
  begins: (address: string) => void;
  loaded: (address: string) => void;
  closed: () => void;
  /**
   * Is called with each text that the page passes to the function `tell`. The page gets this function only if there is
   * a handler for it.
   */
  told?: (text: string) => void;
}

export async function openPage(pipe: Pipe, address: string, { begins, closed, loaded, told }: Handlers) {
  const { targetId } = await pipe.send('Target.createTarget', { url: 'about:blank', newWindow: true });
  const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
  let current = '';
  const stop = pipe.listen((message) => {
    if (message.method === 'Target.detachedFromTarget' && message.params.sessionId === sessionId) {
      stop();
      closed();
    }
    if (message.sessionId !== sessionId) return;
    const { frame } = message.params ?? {};
    if (message.method === 'Page.frameNavigated' && !frame.parentId) {
      current = frame.url;
      begins(current);
    }
    if (message.method === 'Page.loadEventFired') loaded(current);
    if (message.method === 'Runtime.bindingCalled') told?.(message.params.payload);
  });
  await pipe.send('Page.enable', {}, sessionId);
  if (told) {
    await pipe.send('Runtime.enable', {}, sessionId);
    await pipe.send('Runtime.addBinding', { name: 'tell' }, sessionId);
  }
  await pipe.send('Page.navigate', { url: address }, sessionId);
  return {
    /**
     * Runs a script in the page. Resolves with the value of its last statement. If this value is a promise, waits for
     * its result.
     */
    async run(script: string) {
      const wanted = { expression: script, awaitPromise: true, returnByValue: true, userGesture: true };
      const { exceptionDetails, result } = await pipe.send('Runtime.evaluate', wanted, sessionId);
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    },
    close: () => pipe.tell('Target.closeTarget', { targetId }),
  };
}

export type OpenPage = Awaited<ReturnType<typeof openPage>>;
