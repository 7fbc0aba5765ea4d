import { tracked } from '@glimmer/tracking';
import type Room from '../../models/room.ts';

const CHUNK = 20;

/** The results of a search, twenty at a time. A refresh of the rooms doesn't change them. */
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
