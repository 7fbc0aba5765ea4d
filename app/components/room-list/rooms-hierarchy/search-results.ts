import { later } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import { modifier } from 'ember-modifier';
import type Room from '../../../models/room.ts';
import type CacheService from '../../../services/cache/index.ts';

const CHUNK = 20;
/** If no results of an earlier search are left, a search first shows only this many, so that they appear sooner. */
const FIRST = 8;
/** The next results follow after this time, so that the browser can draw the first ones before. */
const REST_AFTER_MS = 30;

/**
 * The results of a search for rooms: first up to twenty, and up to twenty more each time the user asks for more. When
 * the list of rooms changes, the results stay the same.
 */
export default class SearchResults {
  @tracked shown: Room[] = [];

  #found: Room[] = [];
  #searched?: string;

  constructor(private readonly cache: CacheService) {}

  get hasMore() {
    return Math.max(CHUNK, this.shown.length) < this.#found.length;
  }

  /**
   * Searches again whenever the text of the search changes. Put this modifier on an element that is rendered even while
   * there is no text.
   */
  search = modifier((_element: Element, [query]: [string | undefined]) => {
    const isNew = query !== this.#searched;
    // The user may type before the first rooms have come. In that case, search again when they are here.
    this.#searched = this.cache.rooms.length > 0 ? query : undefined;
    if (query && isNew) queueMicrotask(() => this.replace(this.cache.searchRooms(query)));
  });

  private replace(found: Room[]) {
    const isFirst = this.shown.length === 0;
    this.#found = found;
    this.shown = found.slice(0, isFirst ? FIRST : CHUNK);
    if (isFirst && found.length > FIRST) later(this, this.showRest, REST_AFTER_MS);
  }

  showMore = () => {
    this.shown = this.#found.slice(0, this.shown.length + CHUNK);
  };

  private showRest() {
    if (this.shown.length < CHUNK) this.shown = this.#found.slice(0, CHUNK);
  }
}
