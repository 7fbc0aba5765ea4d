/** Sends the picture and the sound of an announcement to many boxes; the page hands them over only once. */
import type { HostApi } from './api.ts';

/** The client looks for it here. */
const PORT = 12_819;

export function createMediaServer(origin: string): HostApi['mediaServer'] {
  let end: (() => unknown) | undefined;
  /** A start waits until the last stop has freed the port. */
  let last: Promise<unknown> = Promise.resolve();
  const inTurn = (step: () => Promise<void>) => {
    const turn = last.then(step);
    last = turn.catch(() => {});
    return turn;
  };
  return {
    start: () =>
      inTurn(async () => {
        // Its libraries take a moment to load, and few people ever announce anything.
        const { startMediaServer } = await import('../../peers/media/server.ts');
        end ??= await startMediaServer(PORT, origin);
      }),
    stop: () =>
      inTurn(async () => {
        await end?.();
        end = undefined;
      }),
  };
}
