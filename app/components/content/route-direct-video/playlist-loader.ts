/*
 * Keeps the list of saved playlists for the screen that creates it, along with its loading and
 * error state. The constructor subscribes `refresh` to changes and starts the first load. Each
 * completed load reports its outcome to `network.retries`, and a successful one also passes on the
 * paths of files still in use, for the clean-up.
 */
import { registerDestructor } from '@ember/destroyable';
import { tracked } from '@glimmer/tracking';
import { VideoTypes } from '../../../lib/enums/index.ts';
import { oneAtATime } from '../../../lib/util/oneAtATime.ts';
import type VideoPlaylist from '../../../models/video-playlist.ts';
import type RouteDirectVideo from './index.gts';

const byName = (one: { name: string }, other: { name: string }) => one.name.localeCompare(other.name);

/** Loads the user's saved playlists, and loads them again when another device has changed one. */
export default class PlaylistLoader {
  @tracked playlists: VideoPlaylist[] = [];
  @tracked hasFailed = false;
  @tracked isLoading = true;

  constructor(private screen: RouteDirectVideo) {
    const { network, sync } = screen;
    sync.listen(screen, { sync_video_playlists: this.refresh });
    // This has to be the same function that `refresh` reports at its end, with the value that
    // stands for a success there.
    registerDestructor(screen, () => network.retries.report(this.refresh, true));
    void this.refresh();
  }

  refresh = oneAtATime(async () => {
    const { screen } = this;
    const { currentUser, logger, network, playContent, store } = screen;
    if (screen.isDestroying || !currentUser.user) return;
    this.isLoading = true;
    try {
      const { records } = await store.find<VideoPlaylist>('video-playlist', { per_page: 10_000 });
      if (screen.isDestroying) return;
      void playContent.openPlaylist?.follow(records);
      // `sort` reorders `records` in place, so `follow` was handed this same array.
      this.playlists = records.sort(byName);
      this.hasFailed = false;
      // Runs only after a success and after `playlists` is set. After a failure the list is empty,
      // and every file would count as unused.
      void this.deleteUnusedFiles();
    } catch (error) {
      if (screen.isDestroying) return;
      logger.warn('error while loading playlists', { error });
      this.playlists = [];
      this.hasFailed = true;
    }
    this.isLoading = false;
    network.retries.report(this.refresh, !this.hasFailed);
  });

  private async deleteUnusedFiles() {
    const { platform, playContent } = this.screen;
    if (!platform.isDesktopShell) return;
    const used = this.playlists.flatMap(({ video_playlist_items }) =>
      (video_playlist_items ?? []).flatMap(({ path, video_type }) =>
        video_type !== VideoTypes.URL && typeof path === 'string' ? [path] : [],
      ),
    );
    await playContent.deleteUnusedVideos(used);
  }
}
