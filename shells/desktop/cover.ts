import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Pipe } from './pipe.ts';

const run = promisify(execFile);

/** The title of the page that shows an emergency. */
const TITLE = 'Emergency Alert';

/** Puts the window of an emergency above all other windows. */
export async function coverScreen(pipe: Pipe, target: string) {
  const { windowId, bounds } = await pipe.send('Browser.getWindowForTarget', { targetId: target });
  if (bounds.windowState === 'minimized') {
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
  } else if (bounds.windowState !== 'fullscreen') {
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'fullscreen' } });
  }
  await pipe.send('Target.activateTarget', { targetId: target });
  // On Linux, other windows can open above a full-screen window, so keep the alert's window above them. Without the
  // command `wmctrl`, this isn't possible.
  if (process.platform === 'linux') await run('wmctrl', ['-F', '-r', TITLE, '-b', 'add,above']).catch(() => {});
}
