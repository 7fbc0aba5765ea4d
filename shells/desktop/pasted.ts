/** Files that the user names by pasting their paths. */
import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import { isAbsolute } from 'node:path';
import { parseFilePath } from '../../app/lib/util/parseFilePath.ts';
import type { Pipe } from './pipe.ts';

const WORLD = 'duru-paste';

/**
 * The listener has a world of its own in the page: the page's scripts can't reach it, and a paste that they make up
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
    // Looked up at once: the page asks for the file in its next message.
    if (path && statSync(path, { throwIfNoEntry: false })?.isFile()) pasted(path);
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
