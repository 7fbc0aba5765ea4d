/**
 * Keeps the browser's own keys from leading away from the client. A frame in the client's page, such as an applet, gets
 * the keys while it has the focus, and then the client doesn't notice them.
 */
import { readFileSync } from 'node:fs';
import type { Pipe } from './pipe.ts';
import { info } from './system.ts';

const SCRIPT = readFileSync(new URL('keys-in-page.js', import.meta.url), 'utf8');
const source = `(() => { ${SCRIPT} blockKeys(${JSON.stringify({ isMac: info.system === 'mac' })}); })()`;

/** The browser's names for its two kinds of reload, and the key with which users ask for each of them. */
const RELOADS = new Map<string, KeyboardEventInit>([
  ['reload', { key: 'F5' }],
  ['reloadBypassingCache', { key: 'R', ctrlKey: true, shiftKey: true }],
]);

/** The pages of a bare browser. They open by keys in frames that run no scripts of the host, such as a PDF's frame. */
const BARE = /^(chrome|edge):\/\/(history|newtab)\//;

export async function watchKeys(pipe: Pipe, { session, target }: { session: string; target: string }) {
  /** The key that has made the browser begin a reload of the client's page. */
  let reloadKey: KeyboardEventInit | undefined;

  pipe.listen(({ method, params, sessionId }) => {
    if (method === 'Target.attachedToTarget' && params.targetInfo.type === 'iframe') prepare(params.sessionId);
    if (method === 'Target.targetCreated' && BARE.test(params.targetInfo.url))
      pipe.tell('Target.closeTarget', { targetId: params.targetInfo.targetId });
    if (sessionId !== session) return;
    if (method === 'Page.frameStartedNavigating' && params.frameId === target)
      reloadKey = RELOADS.get(params.navigationType);
    if (method === 'Page.frameNavigated' && params.frame.id === target) reloadKey = undefined;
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

  return {
    /**
     * Call this when the browser asks whether it may leave the client's page. Returns the key if the user has pressed
     * one for a reload, and undefined if the user closes the window.
     */
    takeReloadKey() {
      const key = reloadKey;
      reloadKey = undefined;
      return key;
    },
  };
}
