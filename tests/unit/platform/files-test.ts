/*
 * Checks how the platform service handles files in a plain browser, and how it recognises the
 * shell around the page. Files are made in memory and wrapped as opaque files, so the tests reach
 * their content through the service alone. The file dialog is replaced by a prepared answer. The
 * shell tests set the global host object, load the shell and only then look up the service.
 */
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import { loadShell } from 'duru/services/platform/host/index';
import { opaqueFile } from 'duru/services/platform/index';
import type PlatformService from 'duru/services/platform/index';
import { desktopShell, packagedApp, phoneShell } from '../../shells.ts';

module('Files of a plain browser', function (hooks) {
  setupTest(hooks);

  let platform: PlatformService;
  hooks.beforeEach(function () {
    platform = this.owner.lookup('service:platform') as PlatformService;
  });

  test('are read whole or from their beginning', async function (assert) {
    // The pattern repeats after 251 bytes, which does not line up with powers of two, so a piece
    // read from the wrong place would differ.
    const bytes = Uint8Array.from({ length: 10_000 }, (_, index) => index % 251);
    const file = opaqueFile(new File([bytes], 'film.mp4', { type: 'video/mp4', lastModified: 5 }));
    // A count beyond the end gives the whole file, as does no count at all.
    for (const [byteCount, length] of [
      [4100, 4100],
      [20_000, 10_000],
      [undefined, 10_000],
    ]) {
      const { blob, buffer } = await platform.getFileData(file, byteCount);
      assert.deepEqual([blob.size, blob.type, buffer], [length, 'video/mp4', bytes.slice(0, length)]);
    }
    const facts = [platform.getFileName(file), platform.getFileSize(file), platform.getFileModifiedAt(file)];
    assert.deepEqual(await Promise.all(facts), ['film.mp4', 10_000, 5]);
    assert.true((await platform.getFileSrc(file)).startsWith('blob:'), 'a film is too long for a data URL');
    assert.strictEqual(await platform.getFileSrc(opaqueFile(new Blob(['a'], { type: 'a/b' }))), 'data:a/b;base64,YQ==');
  });

  test('have the digest that other programs give them, also in several pieces', async function (assert) {
    // Five mebibytes are meant to need several pieces, and the digest must not depend on where
    // they were split.
    const zeros = new File([new Uint8Array(5 * 1024 * 1024)], 'zeros');
    assert.strictEqual(await platform.getFileHash(opaqueFile(zeros)), '5f363e0e58a95f06cbe9bbc662c5dfb6');
    assert.strictEqual(await platform.getBlobHash(new Blob([])), 'd41d8cd98f00b204e9800998ecf8427e');
  });

  test('are chosen in the browser’s own dialog', async function (assert) {
    const { click } = HTMLInputElement.prototype;
    const answer = (names: string[]) => {
      // The real dialog would wait for a person. This has to be a function and not an arrow, as
      // "this" is the input that was clicked. The event is sent during the click itself, so
      // openFile must be listening before it clicks, or its promise would never settle.
      HTMLInputElement.prototype.click = function () {
        assert.step(`${this.accept || 'everything'}${this.multiple ? ', several' : ''}`);
        // A list of files cannot be constructed directly, so a DataTransfer builds the one that
        // goes into the input.
        const chosen = new DataTransfer();
        for (const name of names) chosen.items.add(new File([], name));
        this.files = chosen.files;
        this.dispatchEvent(new Event(names.length > 0 ? 'change' : 'cancel'));
      };
    };
    try {
      answer(['a.png', 'b.png']);
      const several = (await platform.openFile('picture', true)) ?? [];
      // The method is passed without its object, so getFileName has to work without relying on how
      // it is called.
      assert.deepEqual(await Promise.all(several.map(platform.getFileName)), ['a.png', 'b.png']);
      answer(['a.pdf']);
      const one = await platform.openFile('pdf', false);
      assert.strictEqual(one && (await platform.getFileName(one)), 'a.pdf');
      answer([]);
      // A cancelled dialog gives null and not an empty list, even where several files were
      // allowed.
      assert.strictEqual(await platform.openFile('video', true), null);
    } finally {
      // The prototype is shared by the whole page, so the real click comes back even if an
      // assertion above throws.
      HTMLInputElement.prototype.click = click;
    }
    assert.verifySteps(['image/*, several', 'everything', 'video/*, several']);
  });

  test('are not found again, and nothing is written beside them', async function (assert) {
    const file = opaqueFile(new File([], 'a'));
    assert.strictEqual(platform.serializeFile(file), null);
    assert.deepEqual(await platform.getCachedBackgroundImages(), []);
    // These methods have to reject and not throw at once: assert.rejects needs a promise to look
    // at.
    await assert.rejects(platform.deserializeFile('a'), /unavailable/);
    await assert.rejects(platform.cacheBackgroundImageFile(file), /unavailable/);
    await assert.rejects(platform.downloadFileToTempStorage('https://example.com'), /unsupported/);
  });
});

module('The shell around the page', function (hooks) {
  setupTest(hooks);
  // The host object and the loaded shell both outlive a test. Clearing the first and loading again
  // returns the page to a plain browser for the tests that follow.
  hooks.afterEach(async () => {
    globalThis.duruHost = undefined;
    await loadShell();
  });

  const shells: [host: typeof globalThis.duruHost, wrapper: string, system: string][] = [
    [undefined, 'browser', 'browser'],
    [packagedApp(), 'chrome', 'chrome'],
    [phoneShell({ system: 'ios' }), 'capacitor', 'ios'],
    [desktopShell({ system: 'mac' }), 'electron', 'mac'],
  ];
  for (const [host, wrapper, system] of shells) {
    test(`${wrapper} is known by its host object alone`, async function (assert) {
      globalThis.duruHost = host;
      await loadShell();
      // The service is looked up after loadShell has finished, so that it starts out with the
      // shell of this row.
      const platform = this.owner.lookup('service:platform') as PlatformService;
      assert.deepEqual([platform.wrapper, platform.platform], [wrapper, system]);
    });
  }
});
