/** Pages of others in windows of their own: the phone's in-app browser, and guest views of the packaged application. */
import type { Pipe } from '../desktop/pipe.ts';

interface Handlers {
  begins: (address: string) => void;
  loaded: (address: string) => void;
  closed: () => void;
  /** The page has called `tell` with this text. Without a handler it can't. */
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
    /** The value of the last statement. A promise is waited for. */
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
