/** Notices that the client's page hangs: its script never ends, so neither a key nor an alert gets through to it. */
import { setTimeout as wait } from 'node:timers/promises';
import type { Pipe } from './pipe.ts';

/** A page that has worked for so many seconds without a pause, in which it could answer, hangs. */
const LONGEST_S = 10;
const LOOK_EVERY_MS = 1000;

export function watchPulse(pipe: Pipe, session: string) {
  // A page that already hangs wouldn't carry out this command.
  pipe.tell('Performance.enable', {}, session);

  /** Returns for how many seconds the page has had the processor. A page that hangs answers this, too. */
  async function worked(): Promise<number> {
    const { metrics } = await pipe.send('Performance.getMetrics', {}, session);
    return metrics.find(({ name }: { name: string }) => name === 'ThreadTime').value;
  }

  /**
   * Asks the page for a sign of life, and resolves with true if it hangs. A page that is only silent doesn't: it may
   * wait for a busy computer, or for its user's answer to a dialog.
   */
  async function hangs() {
    let isAlive = false;
    const answered = () => void (isAlive = true);
    pipe.send('Runtime.evaluate', { expression: '0' }, session).then(answered, answered);
    const before = await worked();
    while (!isAlive) {
      if ((await worked()) - before > LONGEST_S) return true;
      await wait(LOOK_EVERY_MS, undefined, { ref: false });
    }
    return false;
  }
  return hangs;
}
