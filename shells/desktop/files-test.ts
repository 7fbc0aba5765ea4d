import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { createFiles } from './files.ts';
import type { Site } from './site.ts';

test('files that were chosen are known after a restart, also when the list of earlier ones is broken', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'duru-files-'));
  await writeFile(join(profile, 'opened-files.json'), '["/home/amira/fi');
  const open = () => createFiles(profile, {} as Site, () => {});
  const films = ['one.mp4', 'two.mp4', 'three.mp4'].map((name) => join(profile, name));
  await Promise.all(films.map((film) => writeFile(film, '')));
  await Promise.all(films.map(open().remember));
  const known = await Promise.all(films.map(open().files.stat));
  assert.ok(known.every(Boolean));
  await rm(profile, { recursive: true });
});
