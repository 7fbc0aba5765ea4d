import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Pipe } from './pipe.ts';

const run = promisify(execFile);

/** The title of the page that shows an emergency. */
const TITLE = 'Emergency Alert';

/** Brings the window of an emergency over everything else on the screen. */
export async function coverScreen(pipe: Pipe, target: string) {
  const { windowId, bounds } = await pipe.send('Browser.getWindowForTarget', { targetId: target });
  if (bounds.windowState === 'minimized') {
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
  } else if (bounds.windowState !== 'fullscreen') {
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'fullscreen' } });
  }
  await pipe.send('Target.activateTarget', { targetId: target });
  // Full screen alone doesn't keep other windows from being opened over it. Where this tool is missing, it has to do.
  if (process.platform === 'linux') await run('wmctrl', ['-F', '-r', TITLE, '-b', 'add,above']).catch(() => {});
}
