import { mkdir, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DesktopApi } from '../../shells/desktop/api.ts';
import { AMIRA, expect, logIn, test, type Desktop } from './desktop.ts';

const { CHROMIUM = '/usr/bin/chromium', PATH = '' } = process.env;

type Kind = 'broken' | 'deaf' | 'deaf snap' | 'normal' | 'slow' | 'snap' | 'updated';

/**
 * Installs the only browsers of this computer. A `deaf` browser follows no commands from outside, as policies of
 * schools can demand. A `slow` one follows them late. An `updated` one ends at once when it is first started. A `snap`
 * ends if its profile isn't in its own folder, and a `broken` one always.
 */
async function install(desktop: Desktop, browsers: Record<string, Kind>) {
  const folder = join(desktop.folder, 'browsers');
  const snap = `# stands for /snap/bin/chromium\n[[ " $* " = *" --user-data-dir=$HOME/snap/chromium/common/"* ]] || exit 1`;
  await rm(folder, { force: true, recursive: true });
  await mkdir(folder, { recursive: true });
  for (const [name, kind] of Object.entries(browsers)) {
    const drop = kind.startsWith('deaf') ? '--remote-debugging-pipe' : '';
    const first = {
      broken: 'exit 1',
      deaf: '',
      'deaf snap': snap,
      normal: '',
      slow: 'exec 3< <(sleep 15; exec cat <&3)',
      snap,
      updated: `[ -e '${folder}/done' ] || { touch '${folder}/done'; exit 0; }`,
    }[kind];
    const script = `#!/bin/bash
export PATH='${PATH}'
${first}
for flag; do
  shift
  [ "$flag" = "${drop}" ] || set -- "$@" "$flag"
done
exec '${CHROMIUM}' "$@"
`;
    await writeFile(join(folder, name), script, { mode: 0o755 });
  }
  return { PATH: folder };
}

test('a browser that may not be steered gives way to another one', async ({ desktop }) => {
  const env = await install(desktop, { chromium: 'deaf', 'google-chrome': 'normal' });
  desktop.launch({ env: { ...env, DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } });
  await expect(async () => {
    const page = await desktop.connect();
    await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible({ timeout: 5000 });
  }).toPass({ timeout: 90_000 });
});

test('where no browser may be steered, a window says why, and where the client runs', async ({ desktop }) => {
  const env = await install(desktop, { chromium: 'deaf' });
  const { exited } = desktop.launch({ env: { ...env, DURU_BROWSER_FLAGS: '--remote-debugging-port=0' } });
  await expect(async () => {
    const page = await desktop.connect();
    await expect(page.getByRole('heading', { name: 'Duru can’t open its window' })).toBeVisible({ timeout: 5000 });
    await expect(page.getByRole('link', { name: 'https://' })).toBeVisible();
  }).toPass({ timeout: 90_000 });
  await desktop.command('wmctrl', '-c', 'Duru');
  expect(await exited).toBe(0);
});

test('a snap takes over from another browser with its user signed in, and its crashes are reported', async ({
  desktop,
}) => {
  const env = { DURU_BROWSER_FLAGS: '--remote-debugging-port=0' };
  const both = await install(desktop, { chromium: 'snap', 'google-chrome': 'normal' });
  const { exited, stop } = desktop.launch({ env: { ...env, ...both } });
  const page = await desktop.connect();
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  stop();
  await exited;

  const port = join(desktop.folder, 'profile', 'DevToolsActivePort');
  await rm(port, { force: true });
  const own = join(desktop.folder, 'snap/chromium/common/profile');
  await symlink(join(own, 'DevToolsActivePort'), port);
  await mkdir(join(own, 'Crashes/pending'), { recursive: true });
  await writeFile(join(own, 'Crashes/pending/e7a1.dmp'), 'what it was doing');
  desktop.launch({ env: { ...env, ...(await install(desktop, { chromium: 'snap' })) } });
  await expect((await desktop.connect()).getByLabel('Room Filter')).toBeVisible();
  expect(await readdir(join(desktop.folder, 'profile', 'Logs'))).toContain('e7a1.dmp');
});

for (const kind of ['broken', 'deaf snap'] as const) {
  test(`where the only browser is a ${kind} one, a message names one that would show the client`, async ({
    desktop,
  }) => {
    const env = await install(desktop, { 'chromium-browser': kind });
    await symlink('/usr/bin/xmessage', join(env.PATH, 'xmessage'));
    desktop.launch({ env });
    const windows = () => desktop.command('wmctrl', '-lx');
    await expect.poll(windows, { timeout: 120_000 }).toContain('xmessage');
    // It would stay on the display, where later flows count the windows.
    await desktop.command('wmctrl', '-x', '-c', 'xmessage');
    await expect.poll(windows).not.toContain('xmessage');
  });
}

test('where the only browser was slow, or may be steered by now, the client comes after all', async ({ desktop }) => {
  const opens = (name: string) =>
    expect(async () => {
      const page = await desktop.connect();
      await expect(page.getByRole('button', { name }).or(page.getByRole('heading', { name }))).toBeVisible({
        timeout: 5000,
      });
    }).toPass({ timeout: 120_000 });
  const env = { ...(await install(desktop, { chromium: 'slow' })), DURU_BROWSER_FLAGS: '--remote-debugging-port=0' };
  desktop.launch({ env });
  await opens('Harbourview School');
  await desktop.close();

  await rm(join(desktop.folder, 'profile'), { recursive: true });
  await install(desktop, { chromium: 'deaf' });
  desktop.launch({ env });
  await opens('Duru can’t open its window');
  await install(desktop, { chromium: 'normal' });
  expect(await desktop.launch().exited).toBe(0);
  await opens('Harbourview School');
});

test('a browser that ends once, as after its update, doesn’t give way to another one', async ({ desktop }) => {
  const env = await install(desktop, { chromium: 'updated', 'google-chrome': 'deaf' });
  const page = await desktop.start({ env });
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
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
