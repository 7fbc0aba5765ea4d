/** Keeps the browser's own keys from leading away from the client, also in its frames, such as an applet. */
import { readFileSync } from 'node:fs';
import type { Pipe } from './pipe.ts';
import { info } from './system.ts';

const SCRIPT = readFileSync(new URL('keys-in-page.js', import.meta.url), 'utf8');
const source = `(() => { ${SCRIPT} blockKeys(${info.system === 'mac'}); })()`;

/**
 * The browser's own pages. They open by keys that the host's scripts don't see, because the focus is in a PDF or in the
 * browser's search bar.
 */
const BARE = /^(chrome|edge|view-source):/;

export async function watchKeys(pipe: Pipe, target: string) {
  pipe.listen(({ method, params }) => {
    if (method === 'Target.attachedToTarget' && params.targetInfo.type === 'iframe') prepare(params.sessionId);
    if (method === 'Target.targetCreated' && BARE.test(params.targetInfo.url))
      pipe.tell('Target.closeTarget', { targetId: params.targetInfo.targetId });
  });

  /** Blocks the keys in a page or frame. Frames of other sites run in processes of their own, and are prepared, too. */
  function prepare(session: string) {
    pipe.tell('Page.enable', {}, session);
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
