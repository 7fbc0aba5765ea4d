import { registerDestructor } from '@ember/destroyable';
import { tracked } from '@glimmer/tracking';
import { VideoTypes } from '../../../lib/enums/index.ts';
import { atMost } from '../../../lib/util/inTime.ts';
import { oneAtATime } from '../../../lib/util/oneAtATime.ts';
import type VideoPlaylist from '../../../models/video-playlist.ts';
import type OpenPlaylist from '../../../services/play-content/open-playlist.ts';
import type RouteDirectVideo from './index.gts';

const NEWS_MS = 5000;

const byName = (one: { name: string }, other: { name: string }) => one.name.localeCompare(other.name);

/** Loads the user's saved playlists, and loads them again when another device has changed one. */
export default class PlaylistLoader {
  @tracked playlists: VideoPlaylist[] = [];
  @tracked hasFailed = false;
  @tracked isLoading = true;
  /** The newest request for the playlists. A late answer to an older one doesn't count. */
  private newest: Promise<{ records: VideoPlaylist[] }> = Promise.resolve({ records: [] });

  constructor(private screen: RouteDirectVideo) {
    const { network, sync } = screen;
    sync.listen(screen, { sync_video_playlists: oneAtATime(this.refresh) });
    registerDestructor(screen, () => network.retries.report(this.refresh, true));
    void this.refresh();
  }

  refresh = async () => {
    if (!this.screen.isDestroying) await this.load();
  };

  /**
   * Fetches what another device has added. Without it, a save would delete that. The save doesn't wait long, because the
   * list may never come.
   */
  bringNews = (saved?: OpenPlaylist) => atMost(this.load(saved), NEWS_MS);

  /**
   * Loads the playlists, for the screen and for the open playlist, or the one that is being saved. A save goes on when
   * the user has left the screen.
   */
  private async load(saved?: OpenPlaylist) {
    const { screen } = this;
    const { currentUser, logger, network, playContent, store } = screen;
    if (!currentUser.user) return;
    this.isLoading = true;
    this.newest = store.find<VideoPlaylist>('video-playlist', { per_page: 10_000 });
    try {
      const { records } = await this.newestAnswer();
      void (saved ?? playContent.openPlaylist)?.followIn(records);
      if (screen.isDestroying) return;
      this.playlists = records.sort(byName);
      this.hasFailed = false;
      void this.deleteUnusedFiles();
    } catch (error) {
      if (screen.isDestroying) return;
      logger.warn('error while loading playlists', { error });
      this.playlists = [];
      this.hasFailed = true;
    }
    this.isLoading = false;
    network.retries.report(this.refresh, !this.hasFailed);
  }

  /** Resolves with the answer to the newest request, also if this request begins only later. */
  private async newestAnswer() {
    let request: typeof this.newest;
    do {
      request = this.newest;
      await Promise.allSettled([request]);
    } while (request !== this.newest);
    return request;
  }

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
