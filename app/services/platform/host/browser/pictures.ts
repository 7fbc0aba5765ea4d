import { dataUrlToBlob } from '../../../../lib/util/dataUrlToBlob.ts';
import { fetchBlob } from '../../../../lib/util/fetchBlob.ts';
import { offerDownload } from '../../../../lib/util/offerDownload.ts';
import type { PictureOperations } from '../index.ts';

async function mayWriteToClipboard() {
  try {
    const { state } = await navigator.permissions.query({ name: 'clipboard-write' as PermissionName });
    return state !== 'denied';
  } catch {
    // Some browsers can't tell whether the page may write to the clipboard. In these browsers, just try it.
    return true;
  }
}

async function copyImageToClipboard(dataUrl: string) {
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
  copyImageToClipboard,
};
