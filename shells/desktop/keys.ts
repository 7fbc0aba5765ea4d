/**
 * Keeps the browser's own keys from leading away from the client. A frame in the client's page, such as an applet, gets
 * the keys while it has the focus, and then the client doesn't notice them.
 */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Pipe } from './pipe.ts';
import { info } from './system.ts';

const SCRIPT = readFileSync(new URL('keys-in-page.js', import.meta.url), 'utf8');
/** By this name, the script finds the function with which a frame tells the host about a key. */
const CHANNEL = `duru-${randomUUID()}`;
const source = `(() => { ${SCRIPT} blockKeys(${JSON.stringify({ channel: CHANNEL, isMac: info.system === 'mac' })}); })()`;

/**
 * The browser's own pages. They open by keys that the host's scripts don't see, because the focus is in a PDF or in the
 * browser's search bar.
 */
const BARE = /^(chrome|edge|view-source):/;

interface Page {
  target: string;
  /** Whether another page is about to take the place of the client's. */
  isLeaving: () => boolean;
  /** Lets the client decide about a key for a reload. */
  press: (key: KeyboardEventInit) => Promise<unknown>;
}

export async function watchKeys(pipe: Pipe, { target, isLeaving, press }: Page) {
  pipe.listen(({ method, params }) => {
    if (method === 'Target.attachedToTarget' && params.targetInfo.type === 'iframe') prepare(params.sessionId);
    if (method === 'Runtime.bindingCalled' && params.name === CHANNEL) {
      // While the client already loads anew, a second reload would only disturb the first.
      if (!isLeaving()) void press(JSON.parse(params.payload));
    }
    if (method === 'Target.targetCreated' && BARE.test(params.targetInfo.url))
      pipe.tell('Target.closeTarget', { targetId: params.targetInfo.targetId });
  });

  /** Blocks the keys in a page or frame. Frames of other sites run in processes of their own, and are prepared, too. */
  function prepare(session: string) {
    pipe.tell('Page.enable', {}, session);
    pipe.tell('Runtime.addBinding', { name: CHANNEL }, session);
    pipe.tell('Runtime.enable', {}, session); // new pages get the function only with this
    pipe.tell('Page.addScriptToEvaluateOnNewDocument', { source }, session);
    const frames = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'iframe' }] };
    pipe.tell('Target.setAutoAttach', frames, session);
    pipe.tell('Runtime.runIfWaitingForDebugger', {}, session);
  }

  pipe.tell('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
  // The session of the client's page can't watch the frames, because it already watches for new windows.
  const { sessionId } = await pipe.send('Target.attachToTarget', { targetId: target, flatten: true });
  prepare(sessionId);
}
