import { module, test } from 'qunit';
import { desktopFile, opaqueFile } from 'duru/services/platform/files';
import { createFilms } from 'duru/services/platform/host/films';

module('films of this device', () => {
  test('a film that plays on two displays has ended when both have', async (assert) => {
    let end = (_path: string) => {};
    const on = (_name: string, handler: (path: string) => void) => ((end = handler), () => {});
    const films = createFilms({ films: { serve: () => Promise.resolve() }, on }, desktopFile);
    const ended: string[] = [];
    const log = { info: () => {}, warn: () => {} };
    for (const [name, host] of [
      ['eruption', 'hall'],
      ['eruption', 'lab'],
      ['tide', 'lab'],
    ] as const)
      await films.serve(opaqueFile(name), { host, port: 1 }, () => ended.push(`${name} in the ${host}`), log);
    end('eruption');
    assert.deepEqual(ended, ['eruption in the hall']);
    end('eruption');
    end('eruption');
    end('tide');
    assert.deepEqual(ended, ['eruption in the hall', 'eruption in the lab', 'tide in the lab']);
  });
});
