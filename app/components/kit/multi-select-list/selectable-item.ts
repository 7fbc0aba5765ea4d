import { tracked } from '@glimmer/tracking';

/** Something that can be chosen. Whoever owns the list decides what is. */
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
