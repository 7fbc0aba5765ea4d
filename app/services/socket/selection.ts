import { tracked } from '@glimmer/tracking';

export interface DisplayOption {
  id: string;
  name: string;
}

/**
 * The display that a panel controls. The selection stays with the user's choice for as long as the display is listed.
 * Call `follow` when the box has sent a new list.
 */
export default class Selection {
  @tracked id: string | null;

  #known = new Set<string>();

  /**
   * `list` returns the displays that the panel offers. `listOwn` returns the ids of those that this client has started:
   * a new one of these is selected at once.
   */
  constructor(
    private list: () => DisplayOption[],
    private listOwn: () => string[] = () => [],
  ) {
    this.id = this.next(null);
  }

  get option() {
    return this.list().find(({ id }) => id === this.id);
  }

  choose = (option?: DisplayOption) => {
    this.id = option?.id ?? null;
  };

  follow = () => {
    this.id = this.next(this.id);
  };

  private next(selected: string | null) {
    const known = this.#known;
    const ids = this.list().map(({ id }) => id);
    this.#known = new Set(ids);
    const started = this.listOwn().find((id) => !known.has(id));
    return started ?? ids.find((id) => id === selected) ?? ids[0] ?? null;
  }
}
