import { openDB, type DBSchema, type IDBPDatabase } from 'idb';

/** Some browsers neither open a database nor say that they won't. */
const TIMEOUT_MS = 2000;

/** Opens a database at its first use, and again after the browser has closed it. One that opens late is used from then on. */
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
      // For example when the user clears the data of this site.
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
