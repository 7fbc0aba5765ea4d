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
 * The browser's names for its two kinds of reload, and the key with which users ask for each of them. The browser itself
 * begins a reload only where the host's scripts don't see the key. Elsewhere, the second press could crash it while a
 * frame is asked whether it may be left.
 */
const RELOADS = new Map<string, KeyboardEventInit>([
  ['reload', { key: 'F5' }],
  ['reloadBypassingCache', { key: 'R', ctrlKey: true, shiftKey: true }],
]);

/**
 * The browser's own pages. They open by keys that the host's scripts don't see, because the focus is in a PDF or in the
 * browser's search bar.
 */
const BARE = /^(chrome|edge|view-source):/;

interface Page {
  session: string;
  target: string;
  /** Lets the client decide about a key for a reload. Resolves when it has. */
  press: (key: KeyboardEventInit) => Promise<unknown>;
}

export async function watchKeys(pipe: Pipe, { session, target, press }: Page) {
  /** Whether the client's page has asked for another page, which the browser hasn't begun to load yet. */
  let isWanted = false;
  /**
   * Why the browser loads another page in place of the client's: the key for a reload, or the page itself wants it. Is
   * `agreed` as soon as the page and its frames have agreed to be left.
   */
  let departure: 'wanted' | 'agreed' | KeyboardEventInit | undefined;
  const isLeaving = () => isWanted || departure !== undefined;
  /** The key about which the client decides now. */
  let pressed: KeyboardEventInit | undefined;

  pipe.listen(({ method, params, sessionId }) => {
    if (method === 'Target.attachedToTarget' && params.targetInfo.type === 'iframe') prepare(params.sessionId);
    if (method === 'Runtime.bindingCalled' && params.name === CHANNEL) {
      // While the client already loads anew, a second reload would only disturb the first.
      if (!isLeaving()) void press(JSON.parse(params.payload));
    }
    if (method === 'Target.targetCreated' && BARE.test(params.targetInfo.url))
      pipe.tell('Target.closeTarget', { targetId: params.targetInfo.targetId });
    if (sessionId !== session || (params.frameId ?? params.frame?.id) !== target) return;
    if (method === 'Page.frameRequestedNavigation') isWanted = true;
    if (method === 'Page.frameStartedNavigating') {
      departure = isWanted ? 'wanted' : (RELOADS.get(params.navigationType) ?? 'wanted');
      isWanted = false;
    }
    // The browser requests the other page only after it has asked whether it may leave this one. If it asks once more,
    // the user closes the window.
    if (method === 'Fetch.requestPaused') departure &&= 'agreed';
    if (method === 'Page.frameNavigated' || method === 'Page.frameStoppedLoading') {
      departure = undefined;
      isWanted = false;
    }
    if (method === 'Page.frameNavigated') pressed = undefined;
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

  /** Asks the client about the key. */
  async function pass(key: KeyboardEventInit) {
    pressed = key;
    await press(key);
    if (pressed === key) pressed = undefined;
  }

  return {
    isLeaving,
    /**
     * Call this when the browser asks whether it may leave the client's page. Says why it would: the page itself loads
     * another one, the user has pressed a key for a reload, or the user closes the window.
     */
    whyLeave() {
      if (departure === 'wanted') return 'wanted';
      if (typeof departure === 'object') void pass(departure);
      departure = undefined;
      // The browser asks once for each frame that wants to be asked, and the frames answer at different times.
      return pressed ? 'key' : 'closed';
    },
  };
}
