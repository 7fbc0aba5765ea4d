import { tracked } from '@glimmer/tracking';

/** An item of a `MultiSelectList`. The list doesn't change `selected` itself: its function `onSelect` must do that. */
export default class SelectableItem<Value = unknown> {
  @tracked selected: boolean;

  constructor(
    readonly label: string,
    readonly value: Value,
    selected = false,
  ) {
    this.selected = selected;
  }
}
