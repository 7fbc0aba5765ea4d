import { tracked } from '@glimmer/tracking';
import { untilDoneOrSilent } from '../socket/patience.ts';
import type DeviceInfo from '../connected-devices/device-info.ts';
import type PreviewsService from './index.ts';

export type Destination = { type: 'fullscreen' } | { type: 'quadrant'; slot: number };

/** One attempt to see a student's screen before the class does. */
export default class Preview {
  /** Is true while the presenter waits for the preview or looks at it. */
  @tracked isOpen = true;
  @tracked isAccepted = false;
  @tracked private isBoxSilent = false;
  @tracked private displayId: string | null = null;
  /** The screens of which the student gets control. Without a value, these are all screens. */
  #granted?: number[];
  /** The streams that the client already awaited when the presenter accepted the preview. */
  #awaitedBefore: readonly object[] = [];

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

  /**
   * The presenter can deny the preview only after the box has begun it. An accepted preview, or one that hasn't begun,
   * can be denied when the box has been silent for too long.
   */
  get canDeny() {
    return this.isBoxSilent || (!this.isAccepted && this.displayId !== null);
  }

  /** Asks for the student's screen. Rejects if this fails while the presenter still waits. */
  async begin(screens?: number[]) {
    const { socket } = this.previews;
    const sharing = socket.shareOtherScreen(this.device.id, screens, 'screen', true);
    this.awaitBox(sharing);
    try {
      const display = await sharing;
      // Without a hidden share, the student has refused, or a colleague has shown the student's screen to the class.
      if (display && socket.displayHidden(display)) this.displayId = display.id;
      else this.close();
    } catch (error) {
      if (!this.isOpen) return;
      this.close();
      throw error;
    }
  }

  private awaitBox(work: Promise<unknown>) {
    this.isBoxSilent = false;
    void untilDoneOrSilent(work).then((isDone) => (this.isBoxSilent = !isDone));
  }

  /** Ends the preview, even if the presenter has accepted it but the box hasn't shown it to the class yet. */
  deny() {
    if (this.isAccepted) void this.previews.socket.revokeControl(this.#granted);
    this.isAccepted = false;
    this.close();
  }

  /** Ends the preview, unless the presenter has accepted it for the class. */
  close() {
    if (this.isAccepted || !this.isOpen) return;
    this.isOpen = false;
    this.previews.release(this);
  }

  /** Closes the preview when its share has left the room. */
  follow() {
    if (this.displayId === null || this.display || this.previews.socket.displayTransferring) return;
    this.isOpen = false;
    if (!this.isAccepted) this.previews.release(this);
  }

  /** Shows the preview to the class and gives the student control. */
  async accept(destination: Destination) {
    if (this.isAccepted) return;
    this.isAccepted = true;
    const showing = this.show(destination).catch((error: unknown) => {
      this.previews.logger.warn('could not show display', { error });
    });
    this.awaitBox(showing);
    await showing;
    this.isOpen = false;
    this.previews.release(this);
  }

  private async show(destination: Destination) {
    const { device, display, previews } = this;
    const { logger, socket } = previews;
    const wasQuadrant = socket.isDisplayQuadrant(this.displayId);
    const whole = wasQuadrant ? undefined : display?.screens;
    const screens = destination.type === 'quadrant' ? [destination.slot] : whole;
    this.#granted = screens;
    this.#awaitedBefore = socket.awaitedStreams;
    await socket.grantControl(device.id, screens);
    device.controlRequestedAt = null;
    try {
      if (this.isLatestWish) await this.move(destination, wasQuadrant, screens);
    } catch (error) {
      logger.warn('failed to move stream display to proper destination', { error });
      // The class doesn't see the student's screen, so the student must not keep the control.
      if (this.isLatestWish) await socket.revokeControl(screens);
    }
  }

  /**
   * The box may answer late. Is false when the presenter has denied the preview or asked for another share meanwhile, or
   * when a colleague has shown the student's screen to the class.
   */
  private get isLatestWish() {
    const { socket } = this.previews;
    const shown = socket.getDeviceDisplay(this.device.id);
    const isReplaced = socket.awaitedStreams.some((stream) => !this.#awaitedBefore.includes(stream));
    return this.isAccepted && !isReplaced && (shown === null || socket.displayHidden(shown));
  }

  private async move(destination: Destination, wasQuadrant: boolean, screens?: number[]) {
    const { device, display, previews } = this;
    const { socket } = previews;
    if (!display) throw new Error('the preview has gone');
    const isQuadrant = destination.type === 'quadrant';
    if (wasQuadrant === isQuadrant) {
      if (isQuadrant) await socket.moveStream(display.id, destination.slot);
      if (this.isLatestWish) await socket.hideStream(display.id, false);
      return;
    }
    // The student has just got control of these screens. Don't use `displayNone` and `shareOtherScreen` here, because
    // they first take the control of the screens away from students.
    await socket.displayNoneWithoutRevoking(display.screens);
    if (this.isLatestWish) await socket.shareOtherScreenWithoutRevoking(device.id, screens, 'screen', false);
  }
}
