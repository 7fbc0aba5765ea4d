import type { Page } from '@playwright/test';
import { expect, setHidden } from './client.ts';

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

/** Whether the browser keeps a copy of the whiteboard's drawings. */
export const keepsDrawings = async (page: Page) => (await stored(page)).includes('duru_boards');

/** Hides the page, and ends it then, as browsers do that need its memory. The page opens again at the same address. */
export async function endHiddenPage(page: Page) {
  await setHidden(page, true);
  await expect.poll(() => keepsDrawings(page)).toBe(true);
  await page.reload();
}
