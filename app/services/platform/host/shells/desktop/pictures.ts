import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import { dataUrlToBlob } from '../../../../../lib/util/dataUrlToBlob.ts';
import { fetchBlob } from '../../../../../lib/util/fetchBlob.ts';
import { inTime } from '../../../../../lib/util/inTime.ts';
import { sleep } from '../../../../../lib/util/sleep.ts';
import { takeScreenshot } from '../../../../../lib/util/takeScreenshot.ts';
import type PlatformService from '../../../index.ts';
import type { PictureOperations } from '../../index.ts';
import { putFile } from '../../served-files.ts';

/**
 * The client's window is hidden while the screen is captured. After this time, the client gives up, so that its window
 * comes back.
 */
const TIMEOUT_MS = 5000;

interface SaveOptions {
  startIn: 'pictures';
  suggestedName: string;
  types: { description: string; accept: Record<string, string[]> }[];
}

declare global {
  /** Asks the user where to save a file. Some browsers lack this. Rejects with an `AbortError` if the user cancels. */
  function showSaveFilePicker(options: SaveOptions): Promise<FileSystemFileHandle>;
}

async function photographScreen() {
  const capture = await navigator.mediaDevices.getDisplayMedia({ video: { displaySurface: 'monitor' } });
  try {
    return await takeScreenshot(capture);
  } finally {
    for (const track of capture.getTracks()) track.stop();
  }
}

export const createPictures = (
  { capture, displays, files }: DesktopApi,
  platform: PlatformService,
  browser: PictureOperations,
): PictureOperations => ({
  ...browser,
  /**
   * Captures the screen anew. When a separate program, the native streamer, sends the share, the page has no picture of
   * it.
   */
  captureSharedDisplay: async (delay) => {
    // With several screens, the browser would ask the user which one to capture. So capture nothing here.
    if ((await displays.list()).length !== 1) return null;
    await sleep(delay);
    platform.logger.info('taking local screenshot on electron');
    await capture.choose(null);
    const url = await inTime(photographScreen(), TIMEOUT_MS).catch((error: unknown) => {
      platform.logger.warn('no local screenshot', { error });
      return null;
    });
    return url === null ? null : dataUrlToBlob(url);
  },
  saveScreenshot: async (name, url) => {
    const picture = await fetchBlob(url);
    await putFile(await files.savePicture(name), picture);
    return true;
  },
  saveImage: async (suggestedName, dataUrl) => {
    const picture = await dataUrlToBlob(dataUrl);
    // The browser opens its dialog for saving only after a click in the client's page, not in an applet.
    // `capture.choose` makes the host pretend such a click.
    await capture.choose(null);
    try {
      const types = [{ description: 'JPEG Image', accept: { 'image/jpeg': ['.jpg'] } }];
      const place = await showSaveFilePicker({ startIn: 'pictures', suggestedName, types });
      const file = await place.createWritable();
      await file.write(picture);
      await file.close();
      return true;
    } catch (error) {
      if (error instanceof DOMException && error.name === 'AbortError') return false;
      throw error;
    }
  },
});
