import { readdir } from 'node:fs/promises';

/**
 * Loads all subjects in a folder, by name. A subject is the default export of a file, or of a folder's `index.ts`. No
 * list needs to name a new subject.
 */
export async function readSubjects<Subject>(folder: URL): Promise<Map<string, Subject>> {
  const entries = await readdir(folder, { withFileTypes: true });
  const files = entries
    .filter((entry) => entry.isDirectory() || entry.name.endsWith('.ts'))
    .map((entry) => ({ file: entry.isDirectory() ? `${entry.name}/index.ts` : entry.name, name: entry.name }))
    .sort((a, b) => a.name.localeCompare(b.name));
  return new Map(
    await Promise.all(
      files.map(async ({ file, name }): Promise<[string, Subject]> => {
        const { default: subject } = (await import(new URL(file, folder).href)) as { default: Subject };
        return [name.replace(/\.ts$/, ''), subject];
      }),
    ),
  );
}

/** Joins the tables of all subjects. A key in two of them is an error: one would silently replace the other. */
export function merge<Value>(tables: (Record<string, Value> | undefined)[]): Record<string, Value> {
  const all: Record<string, Value> = {};
  for (const [key, value] of tables.flatMap((table) => Object.entries(table ?? {}))) {
    if (Object.hasOwn(all, key)) throw new Error(`Two subjects have "${key}".`);
    all[key] = value;
  }
  return all;
}
