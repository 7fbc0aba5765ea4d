import { tracked } from '@glimmer/tracking';

/** The tab and the search of the dialog. They outlive the dialog, so that it opens again as the user left it. */
export default class PickerView {
  @tracked searchQuery = '';
  @tracked tab: 'rooms' | 'groups';

  constructor(tab: 'rooms' | 'groups') {
    this.tab = tab;
  }
}
