import { module, test } from 'qunit';
import { setupTest } from 'ember-qunit';
import Video from 'duru/lib/content-item/index.ts';
import type { PlaylistEntry } from 'duru/models/video-playlist.ts';
import type VideoPlaylist from 'duru/models/video-playlist.ts';
import OpenPlaylist from 'duru/services/play-content/open-playlist.ts';
import type PlayContentService from 'duru/services/play-content/index.ts';

/** Returns the same random numbers for the same seed. */
function randomBelow(seed: number) {
  let state = seed;
  return (limit: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
}

const entryOf = (path: string): PlaylistEntry => ({ client_id: '1', file_hash: null, path, video_type: 'url' });

module('An open playlist', function (hooks) {
  setupTest(hooks);

  test('keeps what anybody adds and nobody removes, on two devices and in any order', async function (assert) {
    const service = this.owner.lookup('service:play-content') as PlayContentService;
    service.cloud.getVideoMetadata = () => Promise.reject(new Error('no network'));

    for (let seed = 1; seed <= 30; seed += 1) {
      const random = randomBelow(seed);
      let saved = ['a', 'b', 'c'];
      const record = () =>
        ({ id: '1', name: 'Volcanoes', video_playlist_items: saved.map(entryOf) }) as unknown as VideoPlaylist;
      const playlist = new OpenPlaylist(service, record());
      service.openPlaylist = playlist;
      await playlist.follow();

      const added = new Set(saved);
      const removedHere = new Set<string>();
      const removedElsewhere = new Set<string>();
      const log: string[] = [];
      const shown = () => playlist.videos.map(({ content }) => content.url ?? '');
      const add = (where: string) => {
        const name = `${where} ${added.size}`;
        added.add(name);
        return name;
      };
      const news = () => playlist.followIn([record()]);
      const save = async (isAnswered: boolean) => {
        const prepared = playlist.videos.map((video) => ({ entry: entryOf(video.content.url!), video }));
        await news();
        const items = playlist.beginSave(prepared);
        saved = items.map(({ entry }) => entry.path as string);
        if (random(2)) await news();
        if (isAnswered) playlist.endSave(record(), items);
      };
      const steps: Record<string, () => unknown> = {
        'add here': () => playlist.change([...playlist.videos, Video.newUrl(add('here'))]),
        'remove here': () => {
          const [gone, ...others] = playlist.videos;
          if (gone) removedHere.add(gone.content.url!);
          playlist.change(others);
        },
        'move here': () => playlist.change([...playlist.videos].reverse()),
        'add elsewhere': () => (saved = [...saved, add('elsewhere')]),
        'remove elsewhere': () => {
          const [gone, ...others] = saved;
          if (gone) removedElsewhere.add(gone);
          saved = others;
        },
        news,
        'late news': () => void news(),
        save: () => save(true),
        'save without an answer': () => save(false),
      };
      for (let step = 0; step < 40; step += 1) {
        const name = Object.keys(steps)[random(Object.keys(steps).length)]!;
        log.push(name);
        await steps[name]!();
      }
      await news();
      await save(true);
      await news();

      const what = `seed ${seed}: ${log.join(', ')}`;
      assert.deepEqual(shown(), saved, what);
      assert.strictEqual(new Set(saved).size, saved.length, `nothing twice, ${what}`);
      const lost = [...added].filter((name) => ![...saved, ...removedHere, ...removedElsewhere].includes(name));
      assert.deepEqual(lost, [], `nothing is lost, ${what}`);
      const back = saved.filter((name) => removedHere.has(name));
      assert.deepEqual(back, [], `nothing comes back, ${what}`);
    }
  });
});
