import { tracked } from '@glimmer/tracking';
import Video from '../../lib/content-item/index.ts';
import { oneAtATime } from '../../lib/util/oneAtATime.ts';
import type VideoPlaylist from '../../models/video-playlist.ts';
import type { PlaylistEntry } from '../../models/video-playlist.ts';
import ContentQueue from './content-queue.ts';
import type PlayContentService from './index.ts';
import { isSameEntry, readEntry } from './playlist-reader.ts';

/** An entry of a saved playlist, and the item that shows it. */
export interface SavedItem {
  entry: PlaylistEntry;
  /** Is missing until the queue panel shows the entry. Is null if the user can't play the entry in this room. */
  video?: Video | null;
  /** Whether the user has removed all content, and so also this entry, which the queue panel doesn't show. */
  isRemoved?: boolean;
}

const videosOf = (items: readonly SavedItem[]) => items.flatMap(({ video }) => video ?? []);
const isSame = <Item>(one: readonly Item[], other: readonly Item[]) =>
  one.length === other.length && one.every((item, index) => item === other[index]);

/**
 * A saved playlist that is open in the queue panel. It follows what the same user saves on other devices, but keeps the
 * changes that the user has made here.
 */
export default class OpenPlaylist extends ContentQueue {
  /** The playlist as the backend has it. */
  @tracked record: VideoPlaylist;
  /** Whether the user has changed the content since it was read or saved. */
  @tracked isDirty = false;
  /** Is false until all entries have been read. The user can't save the playlist before that. */
  @tracked isRead = false;

  /** What the saved playlist contains. */
  #saved: SavedItem[] = [];
  /** What the last save has sent. The backend may have stored it although its answer was lost. */
  #sent: SavedItem[] = [];
  #playsPictures = false;

  /** `items` are the content of a playlist that has just been saved here. Any other playlist must be read first. */
  constructor(
    private service: PlayContentService,
    record: VideoPlaylist,
    items?: SavedItem[],
  ) {
    super();
    this.record = record;
    if (!items) return;
    this.show(videosOf(items));
    this.endSave(record, this.beginSave(items));
    this.isRead = true;
  }

  override change(videos: readonly Video[]) {
    super.change(videos);
    this.isDirty = true;
  }

  /** Removes all content, also what the user can't see here. */
  clear() {
    for (const item of this.#saved) if (item.video === null) item.isRemoved = true;
    this.change([]);
  }

  /** The files of the saved playlist. */
  get files() {
    return this.#saved.map(({ entry }) => entry.path);
  }

  /** The entries that the queue panel doesn't show. They stay in the playlist when the user saves it. */
  get hidden() {
    return this.#saved.filter(({ isRemoved, video }) => !video && !isRemoved);
  }

  /**
   * Finds the playlist in a new list of the user's playlists, and follows it. A save on another device may have given the
   * playlist another id. If the playlist has been deleted there, its content stays here until the user leaves it.
   */
  async followIn(playlists: readonly VideoPlaylist[]) {
    const { id, name } = this.record;
    const record = playlists.find((each) => each.id === id) ?? playlists.find((each) => each.name === name);
    if (!record) return;
    this.record = record;
    await this.follow();
  }

  /** Shows what the saved playlist contains now. Keeps the user's changes. */
  async follow() {
    const known = new Set([...this.#saved, ...this.#sent]);
    const items = (this.record.video_playlist_items ?? []).map((entry): SavedItem => {
      const item = [...known].find((each) => isSameEntry(each.entry, entry)) ?? { entry };
      known.delete(item);
      return item;
    });
    if (this.isRead && isSame(items, this.#saved)) return;
    this.#saved = items;
    if (!this.isDirty) this.show(videosOf(items));
    await this.#read();
  }

  #read = oneAtATime(async () => {
    const { service } = this;
    // Outside a room, nobody knows what the displays can play. Then the answer of the last room counts.
    this.#playsPictures ||= service.platform.hasPlayContent;
    const unread = this.#saved.filter(({ video }) => video === undefined);
    const read: (Video | null)[] = [];
    for (const { entry } of unread) {
      if (service.openPlaylist !== this) return;
      read.push(await readEntry(service, entry, this.#playsPictures));
    }
    // Do the rest without a pause: a save drops the entries that have an item, but no place in the queue.
    for (const [index, item] of unread.entries()) item.video = read[index];
    const added = videosOf(unread.filter((item) => this.#saved.includes(item)));
    this.show(this.isDirty ? [...this.videos, ...added] : videosOf(this.#saved));
    this.isRead = true;
    void Video.updateUrlMetadata(added, service.cloud);
    Video.updateVideoMetadata(added, service.platform);
  });

  /**
   * Is called before the playlist is saved with items that the queue panel shows. Returns all that the saved playlist must
   * contain: also what the panel doesn't show, and what another device has added while the items were prepared.
   */
  beginSave(shown: readonly SavedItem[]) {
    const known = [...this.#saved, ...this.#sent];
    const items = shown.map(({ entry, video }) =>
      Object.assign(known.find((each) => each.video === video) ?? { video }, { entry }),
    );
    const others = this.#saved.filter(
      (item) => !items.includes(item) && item.video && this.videos.includes(item.video),
    );
    this.#sent = [...items, ...others, ...this.hidden];
    return this.#sent;
  }

  /** Is called when the playlist has been saved with these items. The user may have changed the content meanwhile. */
  endSave(record: VideoPlaylist, items: SavedItem[]) {
    const entries = record.video_playlist_items ?? [];
    // The backend may keep entries in another form, such as a link that it has completed.
    if (entries.length === items.length) for (const [index, item] of items.entries()) item.entry = entries[index]!;
    this.record = record;
    this.#saved = items;
    const shown = this.videos.filter(({ isBlank }) => !isBlank);
    this.isDirty = !isSame(shown, videosOf(items));
  }
}
