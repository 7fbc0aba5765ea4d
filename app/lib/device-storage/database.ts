import { openDB, type DBSchema, type IDBPDatabase } from 'idb';

/** A browser may never answer when a page opens a database, so the client waits no longer than this. */
const TIMEOUT_MS = 2000;

/**
 * Returns a function that opens the database at its first use, and again after the browser has closed it. A database
 * that opens too late for the first callers is used by the next ones.
 */
export function lazyDatabase<Schema extends DBSchema>(
  name: string,
  create: (database: IDBPDatabase<Schema>) => void,
  timeoutMs = TIMEOUT_MS,
) {
  let connection: Promise<IDBPDatabase<Schema>> | undefined;
  const forget = () => (connection = undefined);

  function open() {
    const { promise: answer, reject, resolve } = Promise.withResolvers<IDBPDatabase<Schema>>();
    const timer = window.setTimeout(() => reject(new Error(`the database ${name} does not open`)), timeoutMs);
    const opening = openDB<Schema>(name, 1, {
      upgrade: create,
      // The browser closes the database, for example when the user clears the data of this site.
      terminated: forget,
    });
    opening
      .then(
        (database) => {
          connection = opening;
          resolve(database);
        },
        (error: Error) => {
          forget();
          reject(error);
        },
      )
      .finally(() => window.clearTimeout(timer));
    return answer;
  }

  return () => (connection ??= open());
}
