/** Follows the frames in which the client shows pages of other sites. The client's own page can't look into them. */
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Device } from '../scripted/host.ts';
import type { PackagedAppEvents, PackagedAppWishes } from './api.ts';

const LEVELS: Record<string, 'warn' | 'error'> = { assert: 'error', error: 'error', warning: 'warn' };
/** Longer lines that a page in a frame writes to its console are cut. */
const LONGEST_LINE = 1000;

export function createViews(
  { origin, pipe, raise, session }: Device<PackagedAppEvents>,
  dist: string,
): PackagedAppWishes['views'] {
  /** The names of the frames that show pages of other sites, by the frames' ids. Events tell the client such a name. */
  const names = new Map<string, string>();
  /** The ids of the frames, by the ids of the contexts in which their scripts run. */
  const frames = new Map<number, string>();

  pipe.listen(({ method, params, sessionId }) => {
    if (sessionId !== session) return;
    if (method === 'Page.frameNavigated' && params.frame.parentId) {
      const { id, name, unreachableUrl, url } = params.frame;
      if (name) names.set(id, name);
      const view = names.get(id) ?? '';
      if (unreachableUrl) void raise('view.failed', { view, reason: 'the page can’t be reached' });
      else void raise('view.begins', { view, address: url });
    }
    const view = names.get(params?.frameId ?? frames.get(params?.executionContextId));
    // Report a `mailto:` address to the client when the frame asks for it, because the frame never loads it. The client
    // closes a sign-in page that leads there.
    if (method === 'Page.frameRequestedNavigation' && view && params.url.startsWith('mailto:'))
      void raise('view.begins', { view, address: params.url });
    if (method === 'Page.frameStoppedLoading' && view) void raise('view.loaded', { view });
    if (method === 'Runtime.executionContextCreated') frames.set(params.context.id, params.context.auxData.frameId);
    if (method === 'Runtime.executionContextDestroyed') frames.delete(params.executionContextId);
    if (method === 'Runtime.consoleAPICalled' && view) {
      const words = params.args.map(({ description, value }: any) => String(value ?? description));
      const text = words.join(' ').slice(0, LONGEST_LINE);
      void raise('view.logged', { view, level: LEVELS[params.type] ?? 'info', text });
    }
  });

  return {
    async addScript(view, file) {
      const script = await readFile(join(dist, basename(file)), 'utf8');
      const source = `if (window.name === ${JSON.stringify(view)}) {
        const clientOrigin = ${JSON.stringify(origin)};
        ${script}
      }`;
      await pipe.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName: 'views' }, session);
    },
    // This deletes all cookies of the browser, not only those of the pages in the frames.
    forgetUsers: () => pipe.send('Network.clearBrowserCookies', {}, session),
  };
}

/**
 * Flags that keep the frames in the same process as the client's page. Otherwise, the host's DevTools session for that
 * page would hear nothing of the frames.
 */
export const ONE_PROCESS = [
  '--disable-site-isolation-trials',
  '--disable-features=HttpsUpgrades,IsolateOrigins,site-per-process',
];
