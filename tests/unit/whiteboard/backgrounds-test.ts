/*
 * Checks which pictures make room when the store of whiteboard backgrounds is full. A simulated
 * platform keeps the blobs in an array that outlives each Backgrounds object, so a new object with
 * a restore acts as the next visit. Pages of a PDF have to give way, while the user's own pictures
 * have to stay.
 */
import { module, test } from 'qunit';
import { PDFDocument } from '@cantoo/pdf-lib';
import Backgrounds from 'duru/components/whiteboard/route-whiteboard/backgrounds.ts';
import type RouteWhiteboard from 'duru/components/whiteboard/route-whiteboard/index.gts';

/** The whiteboard's screen in an application that keeps these pictures for the next visit. */
function screenWith(kept: Blob[], chosen: Blob) {
  // The same blob is stored and returned, so the tests can compare by identity.
  const keep = (blob: Blob) => {
    kept.push(blob);
    return Promise.resolve(blob);
  };
  const platform = {
    cacheBackgroundImageBlob: keep,
    cacheBackgroundImageFile: keep,
    getCachedBackgroundImages: () => Promise.resolve([...kept]),
    getFileData: async (blob: Blob) => ({ blob, buffer: new Uint8Array(await blob.arrayBuffer()) }),
    // The position serves as the time of change: what was kept later is newer.
    getFileModifiedAt: (blob: Blob) => Promise.resolve(kept.indexOf(blob)),
    openFile: () => Promise.resolve(chosen),
    removeCachedBackgroundImage: (blob: Blob) => Promise.resolve(kept.splice(kept.indexOf(blob), 1)),
    supportsCachedBackgroundImages: true,
  };
  return { platform, stayOpenDuring: (step: () => unknown) => step() } as unknown as RouteWhiteboard;
}

module('whiteboard: backgrounds', () => {
  test('the pages of a long PDF take the places of older pages, but not of own pictures', async (assert) => {
    // The 48 pictures leave two places of fifty, so two of the four pages of a PDF can be kept.
    const own = Array.from({ length: 48 }, (_, index) => new Blob([`picture ${index}`]));
    const kept = [...own];
    const document = await PDFDocument.create();
    for (let page = 0; page < 4; page += 1) document.addPage([96, 54]);
    const pdf = new Blob([await document.save()]);

    for (const visit of ['the first PDF', 'the next one']) {
      // Empty on the first visit; on the second it holds the two pages that the next PDF has to
      // push out.
      const before = kept.slice(own.length);
      const backgrounds = new Backgrounds(screenWith(kept, pdf));
      await backgrounds.restore();
      await backgrounds.openNewPdf();
      assert.deepEqual(kept.slice(0, own.length), own, visit);
      assert.strictEqual(kept.length, 50);
      assert.notOk(
        before.some((page) => kept.includes(page)),
        'the older pages have gone',
      );
      assert.strictEqual(backgrounds.images.length, own.length + 4, 'all pages can be chosen during this visit');
    }

    const picture = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="16" height="9" />']);
    // The store is full with two pages in it, and each visit's picture takes the place of one. The
    // own pictures are older than the pages, so age alone would choose the wrong ones.
    for (const pages of [1, 0]) {
      const backgrounds = new Backgrounds(screenWith(kept, picture));
      await backgrounds.restore();
      await backgrounds.openNewImage();
      assert.deepEqual(kept.slice(0, own.length), own, `${pages} pages are left`);
    }
  });
});
