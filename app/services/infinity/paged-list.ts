import { tracked } from '@glimmer/tracking';

export interface Page<Item> {
  items: Item[];
  meta?: { total_pages?: number; count?: number };
}

/** A list that loads page by page while the user scrolls. */
export default class PagedList<Item> {
  @tracked items: Item[] = [];
  @tracked isLoading = false;
  @tracked hasMore = true;

  #page = 0;

  constructor(
    private fetchPage: (page: number) => Promise<Page<Item>>,
    private perPage: number,
  ) {}

  /** Loads the next page. Rejects when this fails, and keeps the pages that were loaded before. */
  async loadNext() {
    if (this.isLoading || !this.hasMore) return;
    this.isLoading = true;
    try {
      const { items, meta } = await this.fetchPage(this.#page + 1);
      this.#page += 1;
      this.items = [...this.items, ...items];
      const pages = meta?.total_pages ?? Math.ceil((meta?.count ?? 0) / this.perPage);
      this.hasMore = this.#page < pages;
    } finally {
      this.isLoading = false;
    }
  }
}
