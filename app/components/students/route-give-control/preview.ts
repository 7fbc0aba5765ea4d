import { registerDestructor } from '@ember/destroyable';
import { tracked } from '@glimmer/tracking';
import { untilDone } from '../../../lib/util/patience.ts';
import type DeviceInfo from '../../../services/connected-devices/device-info.ts';
import type { DisplayRecord } from '../../../services/socket/index.ts';
import type RouteGiveControl from './index.ts';

export type PreviewState =
  | { state: 'selectingDevice' }
  | { state: 'selectingScreen'; device: DeviceInfo }
  | { state: 'waitingForDisplay'; device: DeviceInfo; isBoxSilent: boolean }
  | { state: 'waitingForPreview' | 'previewingScreen'; device: DeviceInfo; displayId: string };

export type Destination = { type: 'fullscreen' } | { type: 'quadrant'; slot: number };

const IDLE: PreviewState = { state: 'selectingDevice' };
const VANISHED = ['noDisplay', 'displayNotReady'];

/**
 * Denied previews that the box hadn't begun yet, by the id of the student's device. If the box begins one later, the
 * client ends it, unless the presenter has asked for a new preview of that student.
 */
const denied = new Map<string, PreviewState>();

/**
 * Shows a student's screen to the presenter before the class sees it. The state can change during any `await`, so check
 * it again before you set it.
 */
export default class ScreenPreview {
  @tracked state: PreviewState = IDLE;

  #hasLeft = false;
  /**
   * The display id of the student's share that the presenter has accepted for the class. Leaving this screen of the
   * client doesn't end this share.
   */
  #accepted?: string;

  constructor(private screen: RouteGiveControl) {
    const { connectedDevices, socket } = screen;
    connectedDevices.listen(screen, { device_cancelled_control: this.handleDeviceCancelledControl });
    socket.listen(screen, { display_list: this.handleDisplayList });
    registerDestructor(screen, () => {
      void this.leave();
    });
  }

  get device() {
    return this.state.state === 'selectingDevice' ? null : this.state.device;
  }

  start = async (device: DeviceInfo) => {
    const { logger, notifications, socket } = this.screen;
    if (this.state.state !== 'selectingDevice') {
      logger.error('could not preview screen, already selected device');
      return;
    }
    if (socket.isMultiDisplay) {
      this.state = { state: 'selectingScreen', device };
      return;
    }
    const isSplit = socket.hasMoveStreamFeature && socket.isQuadrants && socket.anyQuadrants;
    const free = socket.firstFreePreviewScreen;
    if (isSplit && !free) {
      logger.warn('could not preview screen, no free screens');
      notifications.showWarning(this.screen.t('route_give_control.preview_error_notification'));
      return;
    }
    await this.share(device, isSplit && free ? [free.room_position] : undefined);
  };

  selectScreens = async (screens: number[]) => {
    if (this.state.state === 'selectingScreen') await this.share(this.state.device, screens);
    else this.screen.logger.error('could not select screen: not selecting screens');
  };

  /** Starts a share of the student's screen that is hidden from the class. */
  private async share(device: DeviceInfo, screens?: number[]) {
    const { logger, notifications, socket } = this.screen;
    const asked = { state: 'waitingForDisplay', device, isBoxSilent: false } as const;
    let waiting: PreviewState = asked;
    this.state = waiting;
    denied.delete(device.id);
    try {
      const sharing = socket.shareOtherScreen(device.id, screens, 'screen', true);
      void untilDone(sharing).then((isDone) => {
        if (!isDone && this.state === waiting) this.state = waiting = { ...asked, isBoxSilent: true };
      });
      const display = await sharing;
      if (this.#hasLeft && display) return await this.stop(display);
      if (this.state !== waiting) return;
      if (!display) return this.reset(waiting);
      const loading: PreviewState = { state: 'waitingForPreview', device, displayId: display.id };
      this.state = loading;
      const { id } = await socket.waitForStreamReady(device.id);
      if (id !== display.id) return this.reset(loading);
      if (this.state === loading) this.state = { ...loading, state: 'previewingScreen' };
    } catch (error) {
      // Show no warning if the display has vanished, because the student may have refused to share. Show none either if
      // the presenter has denied the preview or left this screen.
      const isOver = this.#hasLeft || this.device !== device;
      if (!(error instanceof Error && VANISHED.includes(error.message)) && !isOver) {
        logger.warn('could not share screen', { error });
        notifications.showWarning(this.screen.t('route_give_control.sharing_error_notification_icu', { device: true }));
      }
      if (this.device === device) this.state = IDLE;
      // In spite of the error, the box may have begun the share. Nobody sees it, so end it.
      await this.endUnseen(device);
    }
  }

  /** Shows the preview to the class and gives the student control. */
  accept = async (destination: Destination) => {
    const { state } = this;
    const { logger, socket } = this.screen;
    if (state.state !== 'previewingScreen') {
      logger.error('could not start display: not previewing display');
      return;
    }
    const { device, displayId } = state;
    const display = socket.getStreamDisplay(displayId);
    const wasQuadrant = socket.isDisplayQuadrant(displayId);
    const whole = wasQuadrant ? undefined : display?.screens;
    const screens = destination.type === 'quadrant' ? [destination.slot] : whole;
    this.#accepted = displayId;
    try {
      await socket.grantControl(device.id, screens);
      device.controlRequestedAt = null;
      await this.move(device, display, destination, wasQuadrant, screens);
    } catch (error) {
      logger.warn('could not show display', { error });
    }
    await this.endUnseen(device);
    this.reset(state);
  };

  private async move(
    { id }: DeviceInfo,
    display: DisplayRecord | null,
    destination: Destination,
    wasQuadrant: boolean,
    screens?: number[],
  ) {
    const { logger, socket } = this.screen;
    try {
      const staysInKind = display && wasQuadrant === (destination.type === 'quadrant');
      if (staysInKind) {
        if (destination.type === 'quadrant') await socket.moveStream(display.id, destination.slot);
        await socket.hideStream(display.id, false);
        return;
      }
      // The student has just got control of these screens. Don't use `displayNone` and `shareOtherScreen` here, because
      // they first take the control of the screens away from students.
      if (display) await socket.displayNoneWithoutRevoking(display.screens);
      await socket.shareOtherScreenWithoutRevoking(id, screens, 'screen', false);
    } catch (error) {
      logger.warn('failed to move stream display to proper destination', { error });
    }
  }

  /**
   * Closes the panel in which the presenter chooses screens for the preview. Is called for clicks outside of this
   * panel, even while it is closed.
   */
  closeSelector = () => {
    if (this.state.state === 'selectingScreen') this.state = IDLE;
  };

  cancel = async () => {
    const { state } = this;
    const { logger, socket } = this.screen;
    if (state.state === 'waitingForDisplay' && !state.isBoxSilent) {
      logger.error('could not cancel preview, preview not started yet');
      return;
    }
    if (state.state === 'waitingForPreview' || state.state === 'previewingScreen') {
      const display = socket.getStreamDisplay(state.displayId);
      if (display) await this.stop(display);
    }
    this.reset(state);
    if (state.state === 'waitingForDisplay') void this.endLate(state);
  };

  private async stop({ screens }: DisplayRecord) {
    try {
      await this.screen.socket.displayNone(screens);
    } catch (error) {
      this.screen.logger.warn('could not stop display', { error });
    }
  }

  /** Ends the preview when the presenter leaves the screen. Otherwise the student would go on sharing to nobody. */
  private async leave() {
    this.#hasLeft = true;
    const { state } = this;
    if (state.state !== 'waitingForPreview' && state.state !== 'previewingScreen') return;
    if (this.#accepted !== state.displayId) await this.endUnseen(state.device);
  }

  /** Call this if a preview was cancelled while the box was silent. If the box still begins the share, this ends it. */
  private async endLate(state: PreviewState & { device: DeviceInfo }) {
    const { device } = state;
    denied.set(device.id, state);
    const isReplaced = () => denied.get(device.id) !== state;
    await this.screen.socket.waitForDisplayCondition(() =>
      isReplaced() || this.findUnseen(device) ? { succeed: true } : 'retry',
    );
    if (!isReplaced()) await this.endUnseen(device);
  }

  /** Ends the student's share if it is still hidden, because nobody looks at it any more. */
  private async endUnseen(device: DeviceInfo) {
    const { socket } = this.screen;
    // The list of displays shows whether the student's share is still hidden. After a lost connection, wait until the
    // box has sent this list again.
    await socket.waitForDisplayCondition(() => (socket.receivedDisplays ? { succeed: true } : 'retry'));
    const display = this.findUnseen(device);
    if (display) await this.stop(display);
  }

  private findUnseen({ id }: DeviceInfo) {
    const { socket } = this.screen;
    const display = socket.getDeviceDisplay(id);
    return display && socket.displayHidden(display) && socket.displayStartedByMe(display) ? display : null;
  }

  private reset(from: PreviewState) {
    if (this.state === from) this.state = IDLE;
  }

  private handleDisplayList = () => {
    const { state } = this;
    if (state.state !== 'previewingScreen') return;
    // End the preview when the box no longer lists the stream that the preview shows. A colleague, for example, may
    // have started a new share of the student's screen.
    if (!this.screen.socket.getStreamDisplay(state.displayId)) this.state = IDLE;
  };

  private handleDeviceCancelledControl = (device: DeviceInfo) => {
    const isAccepted = 'displayId' in this.state && this.state.displayId === this.#accepted;
    if (this.device?.id === device.id && !isAccepted) void this.cancel();
  };
}
