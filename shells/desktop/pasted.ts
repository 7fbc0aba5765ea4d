/** Lets the client use files whose paths the user has pasted. */
import { randomUUID } from 'node:crypto';
import { isAbsolute } from 'node:path';
import { parseFilePath } from '../../app/lib/util/parseFilePath.ts';
import type { Pipe } from './pipe.ts';

const WORLD = 'duru-paste';

/**
 * Listens for pastes in an isolated world of the page, which the page's own scripts can't reach. A paste that they fake
 * doesn't count.
 */
export async function hearPastedFiles(
  pipe: Pipe,
  { origin, session }: { origin: string; session: string },
  pasted: (path: string) => unknown,
) {
  const channel = `duru-${randomUUID()}`;
  pipe.listen(({ method, params, sessionId }) => {
    if (sessionId !== session || method !== 'Runtime.bindingCalled' || params.name !== channel) return;
    const path = parseFilePath(params.payload, { isAbsolute, normalize: (text) => text });
    // Don't look here whether this is a file. Any text can look like a path, and one on a server that is away would
    // stop the host for half a minute. The client asks for the file itself, by `files.stat`.
    if (path) pasted(path);
  });
  const source = `if (self === top && location.origin === ${JSON.stringify(origin)}) {
    const tell = (event) => event.isTrusted && globalThis['${channel}'](event.clipboardData.getData('text'));
    addEventListener('paste', tell, true);
  }`;
  await Promise.all([
    pipe.send('Runtime.addBinding', { name: channel, executionContextName: WORLD }, session),
    pipe.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName: WORLD }, session),
  ]);
}
