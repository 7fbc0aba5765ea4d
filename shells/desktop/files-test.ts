import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { createFiles } from './files.ts';
import type { Site } from './site.ts';

test('only files that were kept are known after a restart, also when the list of earlier ones is broken', async () => {
  const home = await mkdtemp(join(tmpdir(), 'duru-files-'));
  const start = () => createFiles(home, {} as Site, () => {});
  const [film, other] = ['one.mp4', 'two.mp4'].map((name) => join(home, name)) as [string, string];
  for (const broken of ['["/home/amira/fi', '{}']) {
    await writeFile(join(home, 'opened-files.json'), broken);
    const { files, open } = start();
    await assert.rejects(files.keep(film), /has not opened/);
    for (const path of [film, other]) {
      await writeFile(path, '');
      await open(path);
    }
    assert.ok(await files.stat(other));
    await files.keep(film);
    const later = start().files;
    assert.ok(await later.stat(film));
    assert.equal(await later.stat(other), null);
  }
  await rm(home, { recursive: true });
});

test('a film of a playlist is read again only when it has changed', async () => {
  const home = await mkdtemp(join(tmpdir(), 'duru-files-'));
  const film = join(home, 'film.mp4');
  const write = async (content: string, seconds: number) => {
    await writeFile(film, content);
    await utimes(film, seconds, seconds);
  };
  const first = createFiles(home, {} as Site, () => {});
  await write('one', 1000);
  await first.open(film);
  const before = await first.files.hash(film);
  await first.files.keep(film);

  const { files } = createFiles(home, {} as Site, () => {});
  // Nobody can tell that this is another film, so it shows that the application doesn't read it.
  await write('two', 1000);
  assert.equal(await files.hash(film), before);
  await write('two', 2000);
  assert.notEqual(await files.hash(film), before);

  // A film plays all the same where its hash can't be stored, such as on a full disk.
  const hashes = join(home, 'file-hashes.json');
  await rm(hashes);
  await mkdir(hashes);
  await write('three', 3000);
  assert.ok(await files.hash(film));
  await rm(home, { recursive: true });
});
