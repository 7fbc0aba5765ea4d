import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type PlatformService from '../platform/index.ts';

interface Events {
  dialog_open: [];
  dialog_closed: [];
}

/**
 * Hides or disables parts of the frame around the screens: the header, the window controls, and buttons that open other
 * screens. Several components may ask for this at once. A part is back when the last of these requests has ended.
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

  /** A CSS class for page headers. Their colour is different on the backend "Staging". */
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
