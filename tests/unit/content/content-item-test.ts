import { module, test } from 'qunit';
import { setupTest } from 'ember-qunit';
import Video, { type VideoContent } from 'duru/lib/content-item/index.ts';
import type PlatformService from 'duru/services/platform/index.ts';
import { opaqueFile } from 'duru/services/platform/index.ts';
import type VideoPlaylist from 'duru/models/video-playlist.ts';
import type PlayContentService from 'duru/services/play-content/index.ts';
import { addCards, replace } from 'duru/services/play-content/adding.ts';
import OpenPlaylist from 'duru/services/play-content/open-playlist.ts';
import { enterRoom } from '../../room.ts';

const link = (name: string) => Video.newUrl(`https://lava.example/${name}`);

module('An item of the queue', function (hooks) {
  setupTest(hooks);

  const states: [what: string, content: VideoContent, isPlayable: boolean, text: string][] = [
    [
      'a link without a title',
      { type: 'url', status: 'ready', url: 'https://a.example', title: '' },
      true,
      'https://a.example',
    ],
    ['an empty link', { type: 'url', status: 'ready', url: '  ', title: '' }, false, '  '],
    ['a picture', { type: 'image', status: 'ready', title: 'Map' }, true, 'Map'],
    ['a picture that still converts', { type: 'image', status: 'processing', title: 'Map' }, false, 'Map'],
    ['a file of another computer', { type: 'local', status: 'unavailable' }, false, 'File not found.'],
  ];
  for (const [what, content, isPlayable, text] of states) {
    test(what, (assert) => {
      const video = new Video(content);
      assert.deepEqual([video.isPlayable, video.text], [isPlayable, text]);
    });
  }

  test('a link from the drive is saved without its token', async function (assert) {
    const platform = this.owner.lookup('service:platform') as PlatformService;
    const playContent = this.owner.lookup('service:play-content') as PlayContentService;
    const video = Video.newDefault();
    video.setUrl('https://drive.example/1', 'Film', { Authorization: 'Bearer secret' }, 'google_drive');
    const entry = await video.playlistItem(platform, playContent, '7');
    assert.false(JSON.stringify(entry).includes('secret'));
    assert.deepEqual([entry?.client_id, entry?.path], ['7', 'https://drive.example/1']);
    const card = new Video({ type: 'local', status: 'processing', title: 'Film' });
    assert.strictEqual(await card.playlistItem(platform, playContent, '7'), null);
  });
});

module('What a file becomes', function (hooks) {
  setupTest(hooks);

  const titlesOf = (videos: readonly Video[]) => videos.map(({ content }) => content.title || content.url);

  test('takes the place of its card, also behind an open playlist, and never comes back', function (assert) {
    enterRoom(this.owner, { features: { display_video: [2, 7] } });
    const service = this.owner.lookup('service:play-content') as PlayContentService;
    const { mainQueue } = service;
    const target = { limit: 200, queue: mainQueue };
    const [first, between, second] = addCards(service, target, ['first', 'between', 'second']) as [Video, Video, Video];
    replace(service, target, between, [link('a')]);

    const pages = [Video.newImage({ title: 'page 1' }), Video.newImage({ title: 'page 2' })];
    assert.true(replace(service, target, first, pages));
    assert.deepEqual(titlesOf(service.videoQueue), ['page 1', 'page 2', 'https://lava.example/a', 'second']);
    assert.deepEqual(
      service.videoQueue.map(({ content }) => content.index),
      [0, 1, 2, 3],
    );

    const record = { id: '1', name: 'Volcanoes', video_playlist_items: [] } as unknown as VideoPlaylist;
    service.openPlaylist = new OpenPlaylist(service, record);
    replace(service, target, second, [Video.newFile({ file: opaqueFile('x'), title: 'film' })]);
    assert.deepEqual([mainQueue.videos.length, service.videoQueue.length], [4, 0]);

    service.forget();
    replace(service, target, mainQueue.videos[0]!, [link('late')]);
    assert.deepEqual(service.allVideos, []);
  });
});
