import { registerDestructor } from '@ember/destroyable';
import { tracked } from '@glimmer/tracking';
import type DeviceInfo from '../../../services/connected-devices/device-info.ts';
import Preview, { type Destination } from '../../../services/previews/preview.ts';
import type RouteGiveControl from './index.gts';

/** Lets the presenter see a student's screen before the class does, and then show it to the class or deny it. */
export default class ScreenPreview {
  /** The student for whose preview the presenter chooses screens. Only rooms with several screens ask for them. */
  @tracked choosing: DeviceInfo | null = null;
  @tracked private latest: Preview | null = null;

  constructor(private screen: RouteGiveControl) {
    screen.connectedDevices.listen(screen, { device_cancelled_control: this.handleDeviceCancelledControl });
    // Without this, the student would go on sharing to nobody when the presenter leaves the screen.
    registerDestructor(screen, () => this.latest?.close());
  }

  /** The preview that the presenter waits for or looks at. */
  get open() {
    return this.latest?.isOpen ? this.latest : null;
  }

  start = async (device: DeviceInfo) => {
    const { logger, notifications, socket } = this.screen;
    if (this.choosing || this.open) {
      logger.error('could not preview screen, already selected device');
      return;
    }
    if (socket.isMultiDisplay) {
      this.choosing = device;
      return;
    }
    const isSplit = socket.hasMoveStreamFeature && socket.isQuadrants && socket.anyQuadrants;
    const free = socket.firstFreePreviewScreen;
    if (isSplit && !free) {
      logger.warn('could not preview screen, no free screens');
      notifications.showWarning(this.screen.t('route_give_control.preview_error_notification'));
      return;
    }
    await this.begin(device, isSplit && free ? [free.room_position] : undefined);
  };

  selectScreens = async (screens: number[]) => {
    const { choosing } = this;
    this.choosing = null;
    if (choosing) await this.begin(choosing, screens);
    else this.screen.logger.error('could not select screen: not selecting screens');
  };

  private async begin(device: DeviceInfo, screens?: number[]) {
    const { logger, notifications, previews, t } = this.screen;
    const preview = new Preview(previews, device);
    this.latest = preview;
    try {
      await preview.begin(screens);
    } catch (error) {
      logger.warn('could not share screen', { error });
      notifications.showWarning(t('route_give_control.sharing_error_notification_icu', { device: true }));
    }
  }

  accept = async (destination: Destination) => {
    if (this.open?.isReady) await this.open.accept(destination);
    else this.screen.logger.error('could not start display: not previewing display');
  };

  /**
   * Closes the panel in which the presenter chooses screens for the preview. Is called for clicks outside of this
   * panel, even while it is closed.
   */
  closeSelector = () => {
    this.choosing = null;
  };

  deny = () => this.open?.close();

  private handleDeviceCancelledControl = ({ id }: DeviceInfo) => {
    if (this.choosing?.id === id) this.closeSelector();
    if (this.open?.device.id === id) this.deny();
  };
}
