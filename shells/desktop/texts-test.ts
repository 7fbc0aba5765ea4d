import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { createTexts } from './texts.ts';

const FULL = '/dev/full'; // each write to it fails, as on a full disk

test('a full disk keeps no sign-in whose user has left', { skip: !existsSync(FULL) }, async () => {
  const home = await mkdtemp(join(tmpdir(), 'duru-texts-'));
  const texts = createTexts(home);
  await texts.write('session', 'Amira is signed in');
  await texts.write('settings', 'loud');
  await symlink(FULL, join(home, 'texts.json.part'));

  await assert.rejects(texts.write('settings', 'much louder'));
  assert.equal(await texts.read('settings'), 'loud');
  await texts.write('session', 'nobody');
  assert.equal(await texts.read('session'), 'nobody');
  await texts.remove('session');
  assert.equal(await texts.read('session'), null);
  assert.equal(await texts.read('settings'), 'loud');
  await rm(home, { recursive: true });
});
