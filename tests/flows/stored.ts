import type { Page } from '@playwright/test';

/** Resolves with everything that the browser keeps for the client, as one text. */
export const stored = (page: Page) =>
  page.evaluate(async () => {
    const databases = await indexedDB.databases();
    const records = await Promise.all(
      databases.map(
        ({ name }) =>
          new Promise<unknown>((resolve, reject) => {
            const opening = indexedDB.open(name ?? '');
            opening.onerror = () => reject(new Error('a database could not be read'));
            opening.onsuccess = () => {
              const db = opening.result;
              const names = [...db.objectStoreNames];
              if (names.length === 0) return resolve([]);
              const transaction = db.transaction(names);
              const requests = names.flatMap((store) => [
                transaction.objectStore(store).getAllKeys(),
                transaction.objectStore(store).getAll(),
              ]);
              transaction.oncomplete = () => {
                db.close();
                resolve(requests.map(({ result }) => result as unknown));
              };
            };
          }),
      ),
    );
    return JSON.stringify([{ ...localStorage }, { ...sessionStorage }, records]);
  });
