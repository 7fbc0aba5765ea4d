import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { createLogs } from './logs.ts';

test('an archive is whole or not there, and names stay in the folder', async () => {
  const home = await mkdtemp(join(tmpdir(), 'duru-logs-'));
  const { logs } = await createLogs(home, {} as never, home);
  const folder = join(home, 'Logs');
  const long = 'ä'.repeat(100_000);
  await writeFile(join(folder, '1_000000.render'), long);
  await writeFile(join(folder, '1_000001.render'), '');

  await logs.pack('5_ab.tar.gz', ['1_000000.render', '1_000001.render']);
  const tar = (...args: string[]) => execFileSync('tar', [...args], { cwd: folder, encoding: 'utf8', maxBuffer: 1e9 });
  assert.equal(tar('-tzf', '5_ab.tar.gz'), '1_000000.render\n1_000001.render\n');
  assert.equal(tar('-xOzf', '5_ab.tar.gz', '1_000000.render'), long);

  await assert.rejects(logs.pack('6_ab.tar.gz', ['1_000000.render', 'gone.render']));
  assert.deepEqual((await readdir(folder)).sort(), ['1_000000.render', '1_000001.render', '5_ab.tar.gz']);
  await assert.rejects(async () => logs.remove('../opened-files.json'));
  await assert.rejects(async () => logs.address('..\\secret.main'));
});
