/** Sends the picture and the sound of an announcement to many boxes. The page sends them only once, to this server. */
import type { HostApi } from './api.ts';

/** The client connects to this port. */
const PORT = 12_819;

export function createMediaServer(origin: string): HostApi['mediaServer'] {
  let end: (() => unknown) | undefined;
  /** Starts and stops run one after the other, because a start needs the port that the stop before it frees. */
  let last: Promise<unknown> = Promise.resolve();
  const inTurn = (step: () => Promise<void>) => {
    const turn = last.then(step);
    last = turn.catch(() => {});
    return turn;
  };
  return {
    start: () =>
      inTurn(async () => {
        // Load the server only when it is needed, because loading takes a moment.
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
