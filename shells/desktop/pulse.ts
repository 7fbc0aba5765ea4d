/** Notices that the client's page hangs: its script never ends, so neither a key nor an alert gets through to it. */
import { setTimeout as wait } from 'node:timers/promises';
import type { Pipe } from './pipe.ts';

/** A page that has given no sign of life during so many pauses hangs. */
const [MOST_PAUSES, PAUSE_MS] = [10, 1000];

export function watchPulse(pipe: Pipe, session: string) {
  /** Whether the page shows a dialog of the browser. Its script then stands still until the user has answered. */
  let hasDialog = false;
  pipe.listen(({ method, sessionId }) => {
    if (sessionId !== session) return;
    if (method === 'Page.javascriptDialogOpening') hasDialog = true;
    if (method === 'Page.javascriptDialogClosed' || method === 'Inspector.targetCrashed') hasDialog = false;
  });

  /** Asks the page for a sign of life, and resolves with true if it hangs. A page in a debugger answers, too. */
  async function hangs() {
    let isAlive = false;
    const answered = () => void (isAlive = true);
    pipe.send('Runtime.evaluate', { expression: '0' }, session).then(answered, answered);
    // Don't wait for all the time at once: if the computer sleeps meanwhile, the page must still get the rest of it.
    for (let pauses = 0; pauses < MOST_PAUSES; pauses += 1) {
      await wait(PAUSE_MS, undefined, { ref: false });
      if (isAlive || hasDialog) return false;
    }
    return true;
  }
  return hangs;
}
