/** Simulates the storage of a device, which keeps texts by their keys, with a file. */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';

export async function openTexts(file: string, changed: (key: string, text: string | null) => void = () => {}) {
  const texts: Record<string, string> = JSON.parse(await readFile(file, 'utf8').catch(() => '{}'));
  await mkdir(dirname(file), { recursive: true });
  /** The file is written by one call after the other, so that the newest state is written last. */
  let written = Promise.resolve();
  const store = () =>
    (written = written.catch(() => {}).then(() => writeFile(file, JSON.stringify(texts), { mode: 0o600 })));
  return {
    read: (key: string) => Promise.resolve(texts[key] ?? null),
    async write(key: string, text: string) {
      texts[key] = text;
      changed(key, text);
      await store();
    },
    async remove(key: string) {
      if (!(key in texts)) return;
      delete texts[key];
      changed(key, null);
      await store();
    },
  };
}
