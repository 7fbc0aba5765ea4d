import { tracked } from '@glimmer/tracking';

export default class Tab {
  @tracked hidden: boolean;
  @tracked label: string;

  constructor(
    readonly id: string,
    hidden: boolean,
    label: string,
  ) {
    this.hidden = hidden;
    this.label = label;
  }
}
