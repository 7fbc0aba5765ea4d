import { tracked } from '@glimmer/tracking';

/** An item that the user can select. The component that shows the list must change `selected` itself. */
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
