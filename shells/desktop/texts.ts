/**
 * Stores the client's texts, such as who has signed in. The browser's own storage reaches the disk up to a minute late,
 * and that minute is lost if the browser is killed.
 */
import { join } from 'node:path';
import type { HostApi } from './api.ts';
import { isRecord, readToChange, writeStored } from './stored.ts';

export function createTexts(home: string): HostApi['texts'] {
  const file = join(home, 'texts.json');
  const read = () => {
    const texts = readToChange(file);
    return isRecord(texts) ? texts : {};
  };
  return {
    async read(key) {
      const text = read()[key];
      return typeof text === 'string' ? text : null;
    },
    async write(key, text) {
      writeStored(file, { ...read(), [key]: text });
    },
    async remove(key) {
      const { [key]: _, ...others } = read();
      writeStored(file, others);
    },
  };
}
