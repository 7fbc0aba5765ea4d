import { module, test } from 'qunit';
import { setupTest } from 'ember-qunit';
import Video from 'duru/lib/content-item/index.ts';
import type VideoPlaylist from 'duru/models/video-playlist.ts';
import OpenPlaylist from 'duru/services/play-content/open-playlist.ts';
import type PlayContentService from 'duru/services/play-content/index.ts';

const playlistOf = (...paths: string[]) => {
  const video_playlist_items = paths.map((path) => ({ client_id: '1', file_hash: null, path, video_type: 'url' }));
  return { id: '1', name: 'Volcanoes', video_playlist_items } as unknown as VideoPlaylist;
};

module('An open playlist', function (hooks) {
  setupTest(hooks);

  test('follows what another device saves, but not over changes that the user has yet to save', async function (assert) {
    const service = this.owner.lookup('service:play-content') as PlayContentService;
    service.cloud.getVideoMetadata = () => Promise.reject(new Error('no network'));
    const playlist = new OpenPlaylist(service, playlistOf('first'));
    const shown = () => playlist.videos.map(({ content }) => content.url);
    await playlist.read();
    await playlist.follow([playlistOf('first', 'second')]);
    assert.deepEqual(shown(), ['first', 'second']);

    playlist.change([...playlist.videos, Video.newUrl('own')]);
    await playlist.follow([playlistOf('first')]);
    assert.deepEqual(shown(), ['first', 'second', 'own']);
  });
});
