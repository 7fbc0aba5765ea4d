import { module, test } from 'qunit';
import { convertedDocument } from 'duru/services/play-content/documents.ts';
import type PlayContentService from 'duru/services/play-content/index.ts';

module('Slides that the backend converts', function () {
  test('a lost answer doesn’t end the conversion, but a refusal does', async function (assert) {
    const pagesAfter = async (failure: object) => {
      const failures = [Object.assign(new Error('no document'), { body: '', ...failure })];
      const cloud = {
        getDocument: () => {
          const error = failures.shift();
          return error ? Promise.reject(error) : Promise.resolve({ status: 'available', url: 'data:,pages' });
        },
        getDocumentPresignedUrl: () => Promise.resolve({ key: 'slides', pre_signed_url: null }),
      };
      const service = { cloud, logger: { info() {} } } as unknown as PlayContentService;
      return new TextDecoder().decode(await convertedDocument(service, {} as never));
    };
    assert.strictEqual(await pagesAfter({ error: 'timeout' }), 'pages');
    await assert.rejects(pagesAfter({ error: 'response not ok', status: 403 }), /no document/);
  });
});
