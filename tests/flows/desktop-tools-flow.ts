/*
 * Runs the desktop application twice on one profile and checks which logs and crash reports reach
 * the backend and what stays on the disk. The test plants a file before each start and then looks
 * for it in the backend's storage under its key prefix. The first run must be closed before its
 * own logs are read.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { filesOf } from '../../peers/backend/subjects/storage.ts';
import { AMIRA, enterRoom, expect, PASSWORD, shareButton, test } from './desktop.ts';

test('logs of earlier runs are sent, later ones are on the disk, and none holds a secret', async ({
  backend,
  desktop,
}) => {
  const folder = join(desktop.folder, 'profile', 'Logs');
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, '1_000000.render'), 'the lesson before\n');
  const page = await desktop.start({ env: { DURU_PACKAGED: 'true' } });
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();

  const sent = () => [...filesOf(backend.state)].filter(([key]) => key.startsWith('logs/')).map(([, file]) => file);
  await expect.poll(sent).toHaveLength(1);
  // The stored file is packed with gzip, so its text has to be unpacked first.
  expect(gunzipSync(sent()[0]!).toString()).toContain('the lesson before');
  // Exactly two names may be left, so the planted `.render` file must be gone.
  await expect
    .poll(() => readdir(folder))
    .toEqual([expect.stringMatching(/\.context$/), expect.stringMatching(/\.main$/)]);

  const token = backend.state.data.accounts.find(({ user }) => user.email === AMIRA)?.user.auth_token;
  await desktop.close();
  const names = await readdir(folder);
  const logs = (await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8')))).join('');
  expect(logs).toContain('[SocketService]');
  for (const secret of [AMIRA, `"${PASSWORD}"`, token]) expect(logs).not.toContain(secret);

  // The browser writes such a file when it crashes.
  const crashes = join(desktop.folder, 'profile', 'Crashes', 'pending');
  // Nothing here creates this folder. It must exist from the first run, or the write rejects.
  await writeFile(join(crashes, 'e7a1.dmp'), 'what it was doing');
  const again = await desktop.start({ env: { DURU_PACKAGED: 'true' } });
  await expect(again.getByLabel('Room Filter')).toBeVisible();
  const reports = () => [...filesOf(backend.state)].filter(([key]) => key.startsWith('crash-reports/'));
  await expect.poll(() => reports().map(([, file]) => file.toString())).toEqual(['what it was doing']);
  await expect.poll(async () => (await readdir(folder)).filter((name) => name.endsWith('.dmp'))).toEqual([]);
});
