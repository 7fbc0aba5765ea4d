import { loadWorker } from '../../../../lib/util/bringPart.ts';
import { browserFile } from '../../files.ts';
import type { Films } from '../index.ts';
import type { FilmNews } from './film-worker.ts';
import workerAddress from './film-worker.ts?worker&url';

/** Sends films to boxes through WebSockets, because a page can't open plain TCP connections. */
export const films: Films = {
  serve: async (file, { host, port }, ended, logger) => {
    const { default: FilmWorker } = await import('./film-worker.ts?worker');
    await loadWorker(workerAddress);
    // Send the film from a worker, because browsers slow down the timers of hidden pages, but not those of workers.
    const worker = new FilmWorker();
    return new Promise((resolve, reject) => {
      const end = (reason: string) => {
        reject(new Error(reason));
        ended();
      };
      worker.onmessage = ({ data }: MessageEvent<FilmNews>) => {
        if (data === 'reached') resolve();
        else if (data === 'ended') end('the box was not reached');
        // End the worker only when all connections are closed: the box may have closed the control connection, and
        // still fetch the film through another one.
        else if (data === 'idle') worker.terminate();
        else logger[data.level](data.text, { requestId: data.requestId });
      };
      worker.onerror = ({ message }) => {
        worker.terminate();
        end(message);
      };
      worker.postMessage({ address: `wss://${host}:${port}`, film: browserFile(file) });
    });
  },
};
