import { readdir } from 'node:fs/promises';

/**
 * The subjects in a folder, by name. Each is a file, or a folder with an `index.ts`, whose default export is the
 * subject. Nothing else lists them: who adds a file adds a subject.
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

/** One table of the tables that the subjects bring. What two of them claim would depend on who is read last. */
export function merge<Value>(tables: (Record<string, Value> | undefined)[]): Record<string, Value> {
  const all: Record<string, Value> = {};
  for (const [key, value] of tables.flatMap((table) => Object.entries(table ?? {}))) {
    if (Object.hasOwn(all, key)) throw new Error(`Two subjects have "${key}".`);
    all[key] = value;
  }
  return all;
}
