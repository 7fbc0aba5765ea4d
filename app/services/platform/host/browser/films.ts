import { loadPart } from '../../../../lib/util/loadPart.ts';
import { browserFile } from '../../files.ts';
import type { Films } from '../index.ts';

/** A page can only open WebSockets, so that is how it sends films to boxes. */
export const films: Films = {
  serve: async (file, { host, port }, ended) => {
    const { default: FilmWorker } = await loadPart(() => import('./film-worker.ts?worker'));
    // Browsers slow the timers of hidden pages down, but not those of workers.
    const worker = new FilmWorker();
    return new Promise((resolve, reject) => {
      const end = (reason: string) => {
        worker.terminate();
        reject(new Error(reason));
        ended();
      };
      worker.onmessage = ({ data }: MessageEvent<'reached' | 'ended'>) => {
        if (data === 'reached') resolve();
        else end('the box was not reached');
      };
      worker.onerror = ({ message }) => end(message);
      worker.postMessage({ address: `wss://${host}:${port}`, film: browserFile(file) });
    });
  },
};
