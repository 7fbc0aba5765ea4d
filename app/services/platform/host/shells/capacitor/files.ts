import { lookup } from 'mrmime';
import type { PhoneFace } from '../../../../../../shells/phone/face.ts';
import { blobToDataUrl } from '../../../../../lib/util/blobToDataUrl.ts';
import { opaqueFile, phoneFile, type ImageCache, type PhoneFile } from '../../../files.ts';
import type { FileOperations } from '../../index.ts';

const IMAGES = 'BackgroundImages';
/** Pictures that were picked lie here until the next start. */
const PICKED = 'Picked';

const nameIn = (path: string) => path.split('/').at(-1) ?? '';

function fileAt(path: string, mime?: string): PhoneFile {
  const name = nameIn(path);
  return { mime: mime || (lookup(name) ?? 'application/octet-stream'), name, path };
}

/** On phones a file is a record. The host serves its bytes, so no film has to fit into the page. */
export function createFileOperations({ files }: PhoneFace, browser: FileOperations): FileOperations {
  async function fetchWhole({ mime, path }: PhoneFile, byteCount?: number) {
    const headers = byteCount === undefined ? undefined : { Range: `bytes=0-${byteCount - 1}` };
    const response = await fetch(await files.address(path), { headers });
    if (!response.ok) throw new Error(`the file can't be read: ${response.status}`);
    return new Blob([await response.blob()], { type: mime });
  }

  async function factsOf({ path }: PhoneFile) {
    const facts = await files.stat(path);
    if (!facts) throw new Error('the file is gone');
    return facts;
  }

  const imageCache: ImageCache = {
    list: async () => (await files.list(IMAGES)).map((path) => opaqueFile(fileAt(path))),
    addFile: async (file) => {
      const { mime, path } = phoneFile(file);
      return opaqueFile(fileAt(await files.copy(path, IMAGES), mime));
    },
    addBlob: async (blob) => {
      const { path, address } = await files.create(IMAGES);
      const { ok, status } = await fetch(address, { method: 'PUT', body: blob });
      if (!ok) throw new Error(`the file was not written: ${status}`);
      return opaqueFile(fileAt(path));
    },
    remove: (file) => files.remove(phoneFile(file).path),
  };

  return {
    ...browser,
    pick: async (kind, multiple) => (await files.pick(kind, multiple))?.map(opaqueFile) ?? null,
    // A film is too long for a data URL. Its address lets the page read it piece by piece.
    getSrc: async (file) => {
      const { mime, path } = phoneFile(file);
      return mime.startsWith('video/') ? files.address(path) : blobToDataUrl(await fetchWhole(phoneFile(file)));
    },
    getName: (file) => Promise.resolve(phoneFile(file).name),
    getHash: (file) => files.hash(phoneFile(file).path),
    read: (file, byteCount) => fetchWhole(phoneFile(file), byteCount),
    getSize: async (file) => (await factsOf(phoneFile(file))).size,
    getModifiedAt: async (file) => (await factsOf(phoneFile(file))).createdAt,
    serialize: (file) => {
      const { mime, path } = phoneFile(file);
      return `${path},${mime}`;
    },
    deserialize: async (text) => {
      // A path may hold commas, a type doesn't.
      const end = text.lastIndexOf(',');
      const path = end < 0 ? text : text.slice(0, end);
      return (await files.stat(path)) ? opaqueFile(fileAt(path, end < 0 ? '' : text.slice(end + 1))) : null;
    },
    cleanLocalVideos: async () => {
      for (const path of await files.list(PICKED)) await files.remove(path);
    },
    transfers: { download: files.download, upload: files.upload },
    imageCache,
  };
}
