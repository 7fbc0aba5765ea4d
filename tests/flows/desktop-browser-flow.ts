/*
 * Checks how the desktop client finds a browser that it can steer, and what it does when there is
 * none or when the language differs. The first two tests replace the search path with a folder of
 * scripts that `install` writes, and the third changes just the language. Each test connects to
 * the page inside a retry, because the first browser that starts may not be the one that stays.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DesktopApi } from '../../shells/desktop/api.ts';
import { expect, test, type Desktop } from './desktop.ts';

const { CHROMIUM = '/usr/bin/chromium', PATH = '' } = process.env;

/**
 * Installs the only browsers of this computer. A `deaf` browser follows no commands from outside, as policies of
 * schools can demand.
 */
async function install(desktop: Desktop, browsers: Record<string, 'deaf' | 'normal'>) {
  const folder = join(desktop.folder, 'browsers');
  await mkdir(folder, { recursive: true });
  for (const [name, kind] of Object.entries(browsers)) {
    const drop = kind === 'deaf' ? '--remote-debugging-pipe' : '';
    // The loop takes each flag from the front and puts it back at the end unless it is the dropped
    // one, so order and spaces survive: `a`, dropped, `b` becomes `a`, `b`. The full PATH is set
    // again because the client's own holds nothing but this folder.
    const script = `#!/bin/bash
export PATH='${PATH}'
for flag; do
  shift
  [ "$flag" = "${drop}" ] || set -- "$@" "$flag"
done
exec '${CHROMIUM}' "$@"
`;
    await writeFile(join(folder, name), script, { mode: 0o755 });
  }
  // Replaces the PATH instead of extending it, or the client could find the system's browsers
  // there.
  return { PATH: folder };
}

test('a browser that may not be steered gives way to another one', async ({ desktop }) => {
  const env = await install(desktop, { chromium: 'deaf', 'google-chrome': 'normal' });
  desktop.launch({ env: { ...env, DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } });
  await expect(async () => {
    const page = await desktop.connect();
    await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible({ timeout: 5000 });
  }).toPass({ timeout: 180_000 });
});

test('where no browser may be steered, a window says why, and where the client runs', async ({ desktop }) => {
  const env = await install(desktop, { chromium: 'deaf' });
  const { exited } = desktop.launch({ env: { ...env, DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } });
  await expect(async () => {
    const page = await desktop.connect();
    await expect(page.getByRole('heading', { name: 'Duru can’t open its window' })).toBeVisible({ timeout: 5000 });
    await expect(page.getByRole('link', { name: 'https://' })).toBeVisible();
  }).toPass({ timeout: 180_000 });
  await desktop.command('wmctrl', '-c', 'Duru');
  // Closing the explanation ends the program normally, although the client never opened.
  expect(await exited).toBe(0);
});

test('the screen is shared without a question when the browser speaks another language than the system', async ({
  desktop,
}) => {
  desktop.launch({ env: { LC_ALL: 'de_DE.UTF-8', DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } });
  // The browser starts twice, because the first start shows that its language isn't the expected one.
  await expect(async () => {
    const page = await desktop.connect();
    const surface = await page.evaluate(async () => {
      await (globalThis as unknown as { duruHost: DesktopApi }).duruHost.capture.choose(null);
      const capture = await navigator.mediaDevices.getDisplayMedia({ video: true });
      return capture.getVideoTracks()[0]?.getSettings().displaySurface;
    });
    expect(surface).toBe('monitor');
  }).toPass();
});
