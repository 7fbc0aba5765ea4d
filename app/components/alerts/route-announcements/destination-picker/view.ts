import { tracked } from '@glimmer/tracking';

/** What the dialog shows; it comes back as it was left. */
export default class PickerView {
  @tracked searchQuery = '';
  @tracked tab: 'rooms' | 'groups';

  constructor(tab: 'rooms' | 'groups') {
    this.tab = tab;
  }
}
