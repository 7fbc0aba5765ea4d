import { dataUrlToBlob } from '../../../../lib/util/dataUrlToBlob.ts';
import { fetchBlob } from '../../../../lib/util/fetchBlob.ts';
import type { PictureOperations } from '../index.ts';

/** In ms. The browser may first ask the user where to save the file, and then still has to read it. */
const KEPT_FOR = 60_000;

function offerDownload(fileName: string, blob: Blob) {
  const link = document.createElement('a');
  link.download = fileName;
  link.href = URL.createObjectURL(blob);
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), KEPT_FOR);
}

async function mayWriteToClipboard() {
  try {
    const { state } = await navigator.permissions.query({ name: 'clipboard-write' as PermissionName });
    return state !== 'denied';
  } catch {
    // Some browsers don't know this permission. They ask the user when something is written.
    return true;
  }
}

async function copy(dataUrl: string) {
  if (!(await mayWriteToClipboard())) throw new Error('permission not granted');
  const type = dataUrl.slice('data:'.length, dataUrl.indexOf(';'));
  await navigator.clipboard.write([new ClipboardItem({ [type]: dataUrlToBlob(dataUrl) })]);
}

export const pictures: PictureOperations = {
  captureSharedDisplay: () => Promise.resolve(null),
  saveScreenshot: async (fileName, url) => {
    offerDownload(fileName, await fetchBlob(url));
    return true;
  },
  saveImage: null,
  copy,
};
