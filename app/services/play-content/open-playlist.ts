import { tracked } from '@glimmer/tracking';
import Video from '../../lib/content-item/index.ts';
import { sideBySide } from '../../lib/util/sideBySide.ts';
import type VideoPlaylist from '../../models/video-playlist.ts';
import type { PlaylistEntry } from '../../models/video-playlist.ts';
import ContentQueue from './content-queue.ts';
import type PlayContentService from './index.ts';
import { readEntry } from './playlist-reader.ts';

const filesIn = ({ video_playlist_items }: VideoPlaylist) => (video_playlist_items ?? []).map(({ path }) => path);

/** A saved playlist that is open in the queue panel. */
export default class OpenPlaylist extends ContentQueue {
  /** Whether the user has changed the content since it was read or saved. */
  @tracked isDirty = false;
  /** Is false until all entries have been read. The user can't save the playlist before that. */
  @tracked isRead = false;
  /** The entries that the user can't play in this room. The queue panel doesn't show them, but a save keeps them. */
  hidden: PlaylistEntry[] = [];
  /** The links and files of the playlist, as it was last read or saved. */
  files: unknown[] = [];
  /** The playlist as the backend has it. */
  @tracked record: VideoPlaylist;

  constructor(
    private service: PlayContentService,
    record: VideoPlaylist,
  ) {
    super();
    this.record = record;
  }

  override change(videos: readonly Video[]) {
    super.change(videos);
    this.isDirty = true;
  }

  /** Removes all content, also what the user can't see here. */
  clear() {
    this.hidden = [];
    this.change([]);
  }

  async read() {
    const { record, service } = this;
    const entries = record.video_playlist_items ?? [];
    const playsPictures = service.platform.hasPlayContent;
    this.isRead = false;
    this.files = filesIn(record);
    this.show([]);
    const items = await sideBySide(entries, (entry) => readEntry(service, entry, playsPictures));
    const videos = items.filter((video) => video !== null);
    this.hidden = entries.filter((_, index) => items[index] === null);
    // Links from outside the client may have been added meanwhile.
    this.show([...this.videos, ...videos]);
    this.isRead = true;
    void Video.updateUrlMetadata(videos, service.cloud);
    Video.updateVideoMetadata(videos, service.platform);
  }

  /**
   * Is called when the playlist has been saved with these items. Some content may be missing there, because it couldn't
   * be saved, or because the user has added it meanwhile.
   */
  saved(record: VideoPlaylist, videos: readonly Video[]) {
    this.record = record;
    this.files = filesIn(record);
    this.isRead = true;
    const shown = this.videos.filter(({ isBlank }) => !isBlank);
    this.isDirty = shown.length !== videos.length || shown.some((video, index) => video !== videos[index]);
  }

  /** Reads the playlist again if another device has changed it, but not over the user's own changes. */
  async follow(playlists: readonly VideoPlaylist[]) {
    // A save on another device may have given it another id.
    const record = playlists.find(({ name }) => name === this.record.name);
    if (!record) return;
    this.record = record;
    if (this.isRead && !this.isDirty && String(filesIn(record)) !== String(this.files)) await this.read();
  }
}
