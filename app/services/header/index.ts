import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type PlatformService from '../platform/index.ts';

interface Events {
  dialog_open: [];
  dialog_closed: [];
}

/**
 * Any screen may hide or disable a piece of the frame around it, without knowing who else does.
 * A piece comes back when everybody who took it away has given it back.
 */
export default class HeaderService extends createTypedEvented<Events>() {
  @service declare platform: PlatformService;

  @tracked disableHeaderCount = 0;
  @tracked hideHeaderCount = 0;
  @tracked hideWindowControlsCount = 0;
  @tracked dialogOpenCount = 0;
  @tracked noEscapeCount = 0;

  get headerEnabled() {
    return this.disableHeaderCount === 0;
  }

  get showHeader() {
    return this.hideHeaderCount === 0;
  }

  get showWindowControls() {
    return this.hideWindowControlsCount === 0;
  }

  get noEscape() {
    return this.noEscapeCount > 0;
  }

  /** Lets the page headers take another colour on test backends. */
  get classByBackendName() {
    return this.platform.backendName.toLowerCase();
  }

  disableHeader = () => void (this.disableHeaderCount += 1);
  enableHeader = () => void (this.disableHeaderCount -= 1);

  hideHeader = () => void (this.hideHeaderCount += 1);
  unhideHeader = () => void (this.hideHeaderCount -= 1);

  hideWindowControls = () => void (this.hideWindowControlsCount += 1);
  unhideWindowControls = () => void (this.hideWindowControlsCount -= 1);

  preventEscape = () => void (this.noEscapeCount += 1);
  allowEscape = () => void (this.noEscapeCount -= 1);

  dialogOpened = () => {
    this.dialogOpenCount += 1;
    if (this.dialogOpenCount === 1) this.trigger('dialog_open');
  };

  dialogClosed = () => {
    this.dialogOpenCount -= 1;
    if (this.dialogOpenCount === 0) this.trigger('dialog_closed');
  };
}
