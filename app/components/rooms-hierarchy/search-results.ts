import { tracked } from '@glimmer/tracking';
import type Room from '../../models/room.ts';

const CHUNK = 20;

/** What a search has found, twenty at a time. It stays as it is until the next search, whatever the cache does. */
export default class SearchResults {
  @tracked shown: Room[] = [];

  #found: Room[] = [];

  get hasMore() {
    return this.shown.length < this.#found.length;
  }

  replace(found: Room[]) {
    this.#found = found;
    this.shown = found.slice(0, CHUNK);
  }

  showMore = () => {
    this.shown = this.#found.slice(0, this.shown.length + CHUNK);
  };
}
