import type { KeyValueStore } from '../../../lib/device-storage/key-value-store.ts';

/** In ms. */
const TIMEOUT = 5000;

/** The client can neither start nor sign in without its texts, so a storage that says nothing counts as one that fails. */
export function patientTexts({ name, read, remove, write }: KeyValueStore): KeyValueStore {
  /** Not every one of many writes has to wait once more. */
  let patience = TIMEOUT;

  async function soon<Answer>(answer: Answer | Promise<Answer>) {
    let timer: number | undefined;
    const silence = new Promise<never>((_, reject) => {
      timer = window.setTimeout(() => {
        patience = 0;
        reject(new Error('the storage does not answer'));
      }, patience);
    });
    const answered = Promise.resolve(answer).finally(() => {
      patience = TIMEOUT;
      clearTimeout(timer);
    });
    return Promise.race([answered, silence]);
  }

  return {
    name,
    read: (key) => soon(read(key)),
    write: (key, text) => soon(write(key, text)),
    remove: (key) => soon(remove(key)),
  };
}
