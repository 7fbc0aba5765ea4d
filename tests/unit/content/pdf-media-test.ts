import { module, test } from 'qunit';
import { PDFDocument, type PDFRef } from '@cantoo/pdf-lib';
import { mediaOfPage, openDocument } from 'duru/services/play-content/pdf-media.ts';

/** The first bytes of a WebM film. After them comes a name, so that two films differ. */
const film = (name: string) =>
  new Uint8Array([0x1a, 0x45, 0xdf, 0xa3, 0x87, 0x42, 0x82, 0x84, ...new TextEncoder().encode(`webm${name}`)]);

module('Sounds and videos in a PDF', function () {
  test('a page gives its own, and none of the pages to which it links', async function (assert) {
    const document = await PDFDocument.create();
    const { context } = document;
    const pages = Array.from({ length: 4 }, () => document.addPage([300, 400]));
    const annotate = (page: number, annotation: Record<string, unknown>) =>
      pages[page]!.node.addAnnot(context.register(context.obj({ Type: 'Annot', ...annotation } as never)));
    const rendition = (name: string): Record<string, PDFRef> => {
      const file = context.register(context.stream(film(name), { Type: 'EmbeddedFile' }));
      return { C: context.register(context.obj({ S: 'MCD', D: { Type: 'Filespec', EF: { F: file, UF: file } } })) };
    };
    // Each page links to each, as slides with a menu do.
    for (const from of pages.keys()) {
      for (const { ref } of pages) annotate(from, { Subtype: 'Link', A: { S: 'GoTo', D: [ref, 'Fit'] } });
    }
    for (const page of [1, 2]) {
      const action = { S: 'Rendition', R: rendition(`film ${page}`) };
      annotate(page, { Subtype: 'Screen', P: pages[page]!.ref, A: action });
    }
    // Some programs leave numbers among the annotations.
    for (const { node } of pages) node.Annots()?.push(context.obj(7));

    const cached: string[] = [];
    const service = {
      cacheVideo: ({ info }: { info: string }, bytes: Uint8Array) => {
        cached.push(`${info} ${new TextDecoder().decode(bytes.subarray(12))}`);
        return Promise.resolve('path');
      },
    };
    const opened = await openDocument(await document.save());
    for (const page of pages.keys()) await mediaOfPage(service as never, opened, page + 1, 'Slides');
    assert.deepEqual(cached, ['(2) film 1', '(3) film 2']);
  });
});
