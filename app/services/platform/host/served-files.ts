import type { DesktopFace } from '../../../../shells/desktop/face.ts';

/** The bytes of files that a shell serves to the page under an address. */
export function createServedFiles(files: DesktopFace['files']) {
  return {
    async read(path: string, byteCount?: number) {
      const headers = byteCount === undefined ? undefined : { Range: `bytes=0-${byteCount - 1}` };
      const response = await fetch(await files.address(path), { headers });
      if (!response.ok) throw new Error(`the file can't be read: ${response.status}`);
      return response.blob();
    },
    /** Returns the path of the new file. */
    async write(folder: string, body: BodyInit) {
      const { path, address } = await files.create(folder);
      const { ok, status } = await fetch(address, { method: 'PUT', body });
      if (!ok) throw new Error(`the file was not written: ${status}`);
      return path;
    },
    async factsOf(path: string) {
      const facts = await files.stat(path);
      if (!facts) throw new Error('the file is gone');
      return facts;
    },
  };
}
