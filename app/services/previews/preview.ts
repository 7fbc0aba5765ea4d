import { tracked } from '@glimmer/tracking';
import type DeviceInfo from '../connected-devices/device-info.ts';
import type PreviewsService from './index.ts';

export type Destination = { type: 'fullscreen' } | { type: 'quadrant'; slot: number };

/** One attempt to see a student's screen before the class does. */
export default class Preview {
  /** Is true while the presenter waits for the preview or looks at it. */
  @tracked isOpen = true;
  @tracked private displayId: string | null = null;

  constructor(
    private previews: PreviewsService,
    readonly device: DeviceInfo,
  ) {
    previews.hold(this);
  }

  get display() {
    return this.previews.socket.getStreamDisplay(this.displayId);
  }

  get isReady() {
    return this.display?.data.ready === true;
  }

  /** Asks for the student's screen. Rejects if this fails while the presenter still waits. */
  async begin(screens?: number[]) {
    const { socket } = this.previews;
    try {
      const display = await socket.shareOtherScreen(this.device.id, screens, 'screen', true);
      // Without a hidden share, the student has refused, or a colleague has shown the student's screen to the class.
      if (display && socket.displayHidden(display)) this.displayId = display.id;
      else this.close();
    } catch (error) {
      if (!this.isOpen) return;
      this.close();
      throw error;
    }
  }

  /** Ends the preview, unless the presenter has accepted it for the class. */
  close() {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.previews.release(this);
  }

  /** Closes the preview when its share has left the room. */
  follow() {
    if (this.displayId !== null && !this.display && !this.previews.socket.displayTransferring) this.close();
  }

  /** Shows the preview to the class and gives the student control. Until the class sees it, the preview is held. */
  async accept(destination: Destination) {
    this.isOpen = false;
    try {
      await this.show(destination);
    } catch (error) {
      this.previews.logger.warn('could not show display', { error });
    }
    this.previews.release(this);
  }

  private async show(destination: Destination) {
    const { device, display, previews } = this;
    const { logger, socket } = previews;
    const wasQuadrant = socket.isDisplayQuadrant(this.displayId);
    const whole = wasQuadrant ? undefined : display?.screens;
    const screens = destination.type === 'quadrant' ? [destination.slot] : whole;
    await socket.grantControl(device.id, screens);
    device.controlRequestedAt = null;
    try {
      await this.move(destination, wasQuadrant, screens);
    } catch (error) {
      logger.warn('failed to move stream display to proper destination', { error });
      // The class doesn't see the student's screen, so the student must not keep the control.
      await socket.revokeControl(screens);
    }
  }

  private async move(destination: Destination, wasQuadrant: boolean, screens?: number[]) {
    const { device, display, previews } = this;
    const { socket } = previews;
    if (!display) throw new Error('the preview has gone');
    const isQuadrant = destination.type === 'quadrant';
    if (wasQuadrant === isQuadrant) {
      if (isQuadrant) await socket.moveStream(display.id, destination.slot);
      await socket.hideStream(display.id, false);
      return;
    }
    // The student has just got control of these screens. Don't use `displayNone` and `shareOtherScreen` here, because
    // they first take the control of the screens away from students.
    await socket.displayNoneWithoutRevoking(display.screens);
    await socket.shareOtherScreenWithoutRevoking(device.id, screens, 'screen', false);
  }
}
