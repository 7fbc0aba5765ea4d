import type { DesktopApi } from '../../../../shells/desktop/api.ts';

type Files = DesktopApi['files'];

/** Reads files that a shell serves to the page under an address. */
export const readServedFiles = (files: Pick<Files, 'address' | 'stat'>) => ({
  async read(path: string, byteCount?: number) {
    const headers = byteCount === undefined ? undefined : { Range: `bytes=0-${byteCount - 1}` };
    const response = await fetch(await files.address(path), { headers });
    if (!response.ok) throw new Error(`the file can't be read: ${response.status}`);
    return response.blob();
  },
  async factsOf(path: string) {
    const facts = await files.stat(path);
    if (!facts) throw new Error('the file is gone');
    return facts;
  },
});

/** Stores a new file: sends its content, by PUT, to the URL that the shell has made for this file. */
export async function putFile(address: string, body: BodyInit) {
  const { ok, status } = await fetch(address, { method: 'PUT', body });
  if (!ok) throw new Error(`the file was not written: ${status}`);
}

export const createServedFiles = (files: Files) => ({
  ...readServedFiles(files),
  /** Writes the content into a new file in a folder, and returns the file's path. */
  async write(folder: string, body: BodyInit) {
    const { path, address } = await files.create(folder);
    await putFile(address, body);
    return path;
  },
});
