import type { KeyValueStore } from '../../../lib/device-storage/key-value-store.ts';

const TIMEOUT_MS = 5000;

/**
 * Gives each request to this storage a time limit. Otherwise, a storage that never answers could hold up the client's
 * start or a sign-in for ever.
 */
export function patientTexts({ name, read, remove, write }: KeyValueStore): KeyValueStore {
  /**
   * How long a request may take. Is 0 after a timeout, so that the next requests fail at once, until the storage
   * answers again.
   */
  let patienceMs = TIMEOUT_MS;

  /** The texts for which the storage still searches. The next read of such a text gets the same answer. */
  const awaited = new Map<string, Promise<string | null>>();

  function ask(key: string) {
    const asked = awaited.get(key);
    if (asked) return asked;
    const answer = Promise.resolve(read(key));
    awaited.set(key, answer);
    answer.catch(() => awaited.delete(key));
    return answer;
  }

  async function soon<Answer>(answer: Answer | Promise<Answer>) {
    let timer: number | undefined;
    const silence = new Promise<never>((_, reject) => {
      timer = window.setTimeout(() => {
        patienceMs = 0;
        reject(new Error('the storage does not answer'));
      }, patienceMs);
    });
    const answered = Promise.resolve(answer).finally(() => {
      patienceMs = TIMEOUT_MS;
      clearTimeout(timer);
    });
    return Promise.race([answered, silence]);
  }

  return {
    name,
    read: async (key) => {
      const text = await soon(ask(key));
      awaited.delete(key);
      return text;
    },
    write: (key, text) => {
      awaited.delete(key);
      return soon(write(key, text));
    },
    remove: (key) => {
      awaited.delete(key);
      return soon(remove(key));
    },
  };
}
