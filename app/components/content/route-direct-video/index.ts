import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { next } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import { VideoSubTypes, VideoTypes } from '../../../lib/enums/index.ts';
import { oneAtATime } from '../../../lib/util/oneAtATime.ts';
import Video from '../../../lib/content-item/index.ts';
import type VideoPlaylist from '../../../models/video-playlist.ts';
import type WellnessItem from '../../../models/wellness-item.ts';
import type { CloudItem } from '../../../services/cloud/operations/content.ts';
import { playableDisplays, type DisplayOption } from './displays.ts';
import { headersFor, readPlaylist } from './playlist-reader.ts';

export interface DirectVideoModel {
  /** `headspace` shows the outside wellbeing content in the place of the queue. */
  type: string;
  /** Null when they couldn't be loaded. */
  wellnessItems: WellnessItem[] | null;
}

interface Signature {
  Args: { model: DirectVideoModel };
}

const byName = (one: { name: string }, other: { name: string }) => one.name.localeCompare(other.name);

/**
 * The content screen of a room: what is gathered, and which display its player controls. Both layouts arrange the same
 * panels, which get this screen as `@screen`. The queue itself lives in `PlayContentService`.
 */
export default class RouteDirectVideo extends DuruComponent<Signature> {
  @tracked playlists: VideoPlaylist[] = [];
  @tracked playlistsError = false;
  @tracked playlistsLoading = true;
  /** Counts the loads: an answer that comes late must not take the place of a newer one. */
  #playlistsLoad = 0;
  /** A playlist's entries are being read and checked. */
  @tracked playlistInFlight = false;

  @tracked private chosenVideo: Video | null = null;
  @tracked private selectedDisplayId: string | null = null;
  private knownDisplays = new Set<string>();

  /** Waits for the choice of displays. */
  @tracked pendingPlayPlaylist: VideoPlaylist | null = null;
  @tracked showPlayPlaylistOverlay = false;
  @tracked showClickViewOverlay = false;
  @tracked private clickViewStatus: 'uninitialised' | 'show' | 'hidden' = 'uninitialised';
  @tracked showCloudFileBrowser = false;

  constructor(owner: Owner, args: Signature['Args']) {
    super(owner, args);
    const { cache, platform, socket, sync } = this;
    const followPlaylists = oneAtATime(this.handleRefreshPlaylists);
    platform.listen(this, { set_urls: this.handleSetUrls });
    sync.listen(this, { sync_video_playlists: followPlaylists });
    socket.listen(this, { display_list: this.handleDisplayList });
    registerDestructor(this, () => {
      cache.retries.report(this.handleRefreshPlaylists, true);
    });
    this.selectedDisplayId = this.chooseDisplay(null);
    void this.handleRefreshPlaylists();
  }

  get isNormal() {
    return this.args.model.type === 'normal';
  }

  /** Where the queue shares its place with others, it comes to the front. */
  protected showQueue() {}

  // Displays

  /** Those that the user may control. */
  get availableDisplays(): DisplayOption[] {
    return playableDisplays(this.socket);
  }

  get selectedDisplay() {
    return this.availableDisplays.find(({ id }) => id === this.selectedDisplayId);
  }

  /** What the box last said of the selected display. */
  get display() {
    return this.selectedDisplay ? this.socket.getVideoDisplay(this.selectedDisplay.id) : null;
  }

  get showDisplayList() {
    const { length } = this.availableDisplays;
    return length > 1 || (length > 0 && this.asksForDisplays);
  }

  /** A presenter in a room with several boxes chooses where things are shown. */
  get asksForDisplays() {
    return this.socket.inPresenterControl && this.socket.isMultiDisplay;
  }

  handleDisplayChange = (option?: DisplayOption) => {
    this.selectedDisplayId = option?.id ?? null;
  };

  /** On the next turn: with all that follows the box at once, the player would hold up the page. */
  handleDisplayList = () => {
    next(() => {
      if (!this.isDestroying) this.selectedDisplayId = this.chooseDisplay(this.selectedDisplayId);
    });
  };

  /** A display that this client has just started comes first, then the one that was selected. */
  private chooseDisplay(selected: string | null) {
    const { availableDisplays, socket } = this;
    const known = this.knownDisplays;
    this.knownDisplays = new Set(availableDisplays.length > 0 ? socket.videoDisplays.map(({ id }) => id) : []);
    const started = socket.videoDisplays.find((each) => !known.has(each.id) && socket.displayStartedByMe(each));
    if (started) return started.id;
    return availableDisplays.some(({ id }) => id === selected) ? selected : (availableDisplays[0]?.id ?? null);
  }

  // The queue

  get videoQueue() {
    return this.playContent.videoQueue;
  }

  get hasPlayableVideos() {
    return this.videoQueue.some(({ isPlayable }) => isPlayable);
  }

  get remainingVideoLimit() {
    return this.socket.videoLimit - this.videoQueue.length;
  }

  get atVideoLimit() {
    return this.remainingVideoLimit <= 0;
  }

  /** Where "Play From Current" begins. The item can leave the queue in many ways. */
  get selectedVideo() {
    const { chosenVideo } = this;
    return chosenVideo && this.videoQueue.includes(chosenVideo) ? chosenVideo : null;
  }

  handleAddVideos = (videos: Video[]) => {
    this.playContent.playlistDirty = true;
    const wanted = [...this.videoQueue, ...videos];
    const queue = wanted.slice(0, this.socket.videoLimit);
    this.socket.pendingUrlUpdatePromises.push(Video.updateUrlMetadata(queue, this.cloud));
    this.setQueue(queue);
    if (wanted.length > queue.length) this.playContent.displayQueueLimitWarning();
  };

  handleRemoveVideo = ({ id }: Video) => {
    this.changeQueue(this.videoQueue.filter((video) => video.id !== id));
  };

  handleRemoveAllVideos = () => {
    this.playContent.hiddenPlaylistItems = [];
    this.changeQueue([]);
  };

  handleReorderVideos = (videos: readonly Video[]) => {
    this.changeQueue(videos);
  };

  handleDuplicateVideo = (video: Video) => {
    const place = this.videoQueue.indexOf(video) + 1;
    this.changeQueue([...this.videoQueue.slice(0, place), Video.duplicate(video), ...this.videoQueue.slice(place)]);
  };

  /** A second press takes the choice back. */
  handleSelectVideo = (video: Video) => {
    if (video.isPlayable) this.chosenVideo = this.chosenVideo === video ? null : video;
  };

  private changeQueue(videos: readonly Video[]) {
    this.playContent.playlistDirty = true;
    this.setQueue(videos);
  }

  private setQueue(videos: readonly Video[]) {
    Video.updateIndices(videos);
    this.playContent.setQueue(videos);
  }

  /** Links from outside the client take the place of a queue that holds nothing to play. */
  handleSetUrls = (links: string[]) => {
    if (!this.currentUser.enableVideoDirect) return;
    const added = links.slice(0, Math.max(0, this.remainingVideoLimit)).map((link) => Video.newUrl(link));
    this.changeQueue([...(this.hasPlayableVideos ? this.videoQueue : []), ...added]);
  };

  // Playlists

  get selectedPlaylist() {
    return this.playContent.selectedPlaylist;
  }

  get playlistDirty() {
    return this.playContent.playlistDirty;
  }

  handleRefreshPlaylists = async () => {
    if (this.currentUser.isGuest || this.isDestroying) return;
    const load = (this.#playlistsLoad += 1);
    const isOutdated = () => this.isDestroying || load !== this.#playlistsLoad;
    this.playlistsLoading = true;
    try {
      const { records } = await this.store.find<VideoPlaylist>('video-playlist', { per_page: 10_000 });
      if (isOutdated()) return;
      this.playlists = records.sort(byName);
      this.playlistsError = false;
      void this.cleanUpCachedVideos();
    } catch (error) {
      if (isOutdated()) return;
      this.logger.warn('error while loading playlists', { error });
      this.playlists = [];
      this.playlistsError = true;
    }
    this.playlistsLoading = false;
    this.cache.retries.report(this.handleRefreshPlaylists, !this.playlistsError);
  };

  /** Without a playlist, the main queue comes back. */
  handleSelectPlaylist = async (playlist: VideoPlaylist | null) => {
    const { playContent } = this;
    if (this.playlistInFlight) return;
    playContent.playlistDirty = false;
    this.chosenVideo = null;
    playContent.hiddenPlaylistItems = [];
    if (!playlist) {
      if (playContent.selectedPlaylist) playContent.setQueue(playContent.currentQueue);
      playContent.selectedPlaylist = null;
      playContent.currentQueue = [];
      this.showQueue();
      return;
    }

    if (!playContent.selectedPlaylist) playContent.currentQueue = playContent.videoQueue;
    playContent.selectedPlaylist = playlist;
    playContent.setQueue([]);
    const { visit } = playContent;
    try {
      const { hidden, videos } = await this.processPlaylist(playlist);
      if (playContent.visit !== visit || playContent.selectedPlaylist !== playlist) return;
      playContent.hiddenPlaylistItems = hidden;
      this.addSelectedPlaylistVideos(videos);
    } catch (error) {
      this.logger.warn('failed to add a playlist to the video queue', { error });
      this.notifications.showWarning(this.t('route_direct_video.queue_add_playlist_error_notification'));
    }
    this.showQueue();
  };

  handleAddToQueue = async (playlist: VideoPlaylist) => {
    const { visit } = this.playContent;
    const { videos } = await this.processPlaylist(playlist);
    if (this.playContent.visit !== visit || this.isDestroying) return;
    await this.handleSelectPlaylist(null);
    this.handleAddVideos(videos);
  };

  handlePlayPlaylist = async (playlist: VideoPlaylist) => {
    if (this.asksForDisplays) {
      this.pendingPlayPlaylist = playlist;
      this.showPlayPlaylistOverlay = true;
    } else await this.handlePlayPlaylistScreens(playlist);
    this.showQueue();
  };

  handlePlayPlaylistScreens = async (playlist: VideoPlaylist | null, screens?: number[]) => {
    if (!playlist) return;
    try {
      const { videos } = await this.processPlaylist(playlist);
      if (!videos.some(({ isPlayable }) => isPlayable)) throw new Error('nothing to play');
      await this.socket.displayVideoQueue(videos, 0, screens, { playlistId: playlist.id ?? undefined });
    } catch (error) {
      this.logger.warn('failed to play playlist', { error });
      this.notifications.showWarning(this.t('route_direct_video.playlist_error_notification'));
    }
    // While a slow box begins, the user may be choosing displays for another one.
    if (!this.isDestroying && this.pendingPlayPlaylist === playlist) this.hidePlayPlaylistOverlay();
  };

  playPendingPlaylist = (screens: number[]) => this.handlePlayPlaylistScreens(this.pendingPlayPlaylist, screens);

  hidePlayPlaylistOverlay = () => {
    this.showPlayPlaylistOverlay = false;
  };

  private async processPlaylist(playlist: VideoPlaylist) {
    this.playlistInFlight = true;
    try {
      return await readPlaylist(this, playlist);
    } finally {
      if (!this.isDestroying) this.playlistInFlight = false;
    }
  }

  /** What was added while the playlist was being read stands before its items. */
  private addSelectedPlaylistVideos(videos: Video[]) {
    const last = this.hasPlayableVideos ? this.videoQueue.findLastIndex(({ isBlank }) => !isBlank) : -1;
    this.setQueue([...this.videoQueue.slice(0, last + 1), ...videos]);
    void Video.updateUrlMetadata(videos, this.cloud);
    Video.updateVideoMetadata(videos, this.platform);
  }

  private async cleanUpCachedVideos() {
    if (!this.platform.isDesktopShell) return;
    const used = this.playlists.flatMap(({ video_playlist_items }) =>
      (video_playlist_items ?? []).flatMap(({ path, video_type }) =>
        video_type !== VideoTypes.URL && typeof path === 'string' ? [path] : [],
      ),
    );
    await this.playContent.deleteUnusedVideos(used);
  }

  // The outside video library

  get hasVideoLibrary() {
    return this.currentUser.hasClickview || Boolean(this.socket.room?.cia_override);
  }

  get showClickViewIntegration() {
    if (this.clickViewStatus !== 'uninitialised') return this.clickViewStatus === 'show';
    return this.display !== null && 'clickview_name' in this.display.data;
  }

  /** Whoever comes back while the library still plays finds its panel open, and closes it with the first press. */
  handleClickViewIntegration = () => {
    if (!this.showClickViewIntegration) return this.handlePlayClickView();
    this.clickViewStatus = 'hidden';
  };

  handlePlayClickView = () => {
    if (!this.asksForDisplays) return this.handlePlayClickViewScreens();
    this.showClickViewOverlay = true;
  };

  handlePlayClickViewScreens = async (screens?: number[]) => {
    try {
      await this.socket.displayVideoType(VideoTypes.CLICKVIEW, screens);
      if (!this.isDestroying) this.clickViewStatus = 'show';
    } catch (error) {
      this.logger.warn('failed to start clickview', { error });
      this.notifications.showWarning(this.t('route_direct_video.clickView_error_notification'));
    }
    if (!this.isDestroying) this.hideClickViewOverlay();
  };

  hideClickViewOverlay = () => {
    this.showClickViewOverlay = false;
  };

  // The cloud drive

  handleCloudFileBrowserOpen = () => {
    this.showCloudFileBrowser = true;
  };

  handleCloudFileBrowserDone = async (accessToken: string, items: CloudItem[]) => {
    this.showCloudFileBrowser = false;
    if (items.length === 0) return;
    await this.playContent.processCloudItems(items, headersFor(accessToken), this.remainingVideoLimit);
  };

  handleCloudFileBrowserUnlink = () => {
    void this.handleRefreshPlaylists();
    const isElsewhere = ({ content }: Video) => content.subType !== VideoSubTypes.GOOGLE_DRIVE;
    this.playContent.currentQueue = this.playContent.currentQueue.filter(isElsewhere);
    this.setQueue(this.videoQueue.filter(isElsewhere));
  };
}
