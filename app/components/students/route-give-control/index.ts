import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import type DeviceInfo from '../../../services/connected-devices/device-info.ts';
import ScreenPreview from './preview.ts';

/** If the box hasn't answered within this time, the user can try again to give the student control. */
const GRANT_TIMEOUT_MS = 10_000;

type Action = (device: DeviceInfo) => unknown;

/**
 * The buttons on a student's card. They differ between students who have control, who have asked for control, and who
 * are only connected.
 */
export type DeviceCardState =
  | { state: 'hasControl'; onRevoke: Action }
  | { state: 'hasRequested'; onCancelRequest: Action; onGiveControl: Action; onPreview?: Action; onQuadrants?: Action }
  | { state: 'isConnected'; onDisconnect: Action; onGiveControl: Action; onPreview?: Action; onQuadrants?: Action };

const byName = (a: DeviceInfo, b: DeviceInfo) => Number(a.name > b.name) - Number(a.name < b.name);

/**
 * Here the user gives students control of the room's screens, and takes it back. The desktop layout and the phone
 * layout extend this class.
 */
export default class RouteGiveControl extends DuruComponent {
  /** The student whose removal from the room the user is asked to confirm. */
  @tracked disconnecting: DeviceInfo | null = null;
  @tracked disconnectingAll = false;
  /** The student for whom the user has last opened the panel to choose screens. */
  @tracked pendingGiveControl: DeviceInfo | null = null;
  @tracked showGiveControlOverlay = false;

  preview = new ScreenPreview(this);

  /**
   * The ids of the students' devices that are getting control, each with the time at which the user pressed the button.
   */
  #granting = new Map<string, number>();

  constructor(owner: Owner, args: object) {
    super(owner, args);
    const { connectedDevices } = this;
    connectedDevices.listen(this, { device_left: this.handleDeviceLeft });
  }

  // Students and their cards

  get sortedDevices() {
    return this.connectedDevices.deviceInfo.filter(({ isPresenter }) => !isPresenter).sort(byName);
  }

  get activeDevices() {
    const controls = this.socket.controlList ?? {};
    return this.sortedDevices.filter(({ id }) => Object.hasOwn(controls, id));
  }

  get requestedDevices() {
    return this.sortedDevices.filter(({ controlRequestedAgo }) => controlRequestedAgo !== null);
  }

  get deviceStateWhenInControl(): DeviceCardState {
    return { state: 'hasControl', onRevoke: this.revoke };
  }

  get deviceStateWhenRequestingControl(): DeviceCardState {
    return { state: 'hasRequested', onCancelRequest: this.cancelControl, ...this.offers };
  }

  get deviceStateWhenConnected(): DeviceCardState {
    return { state: 'isConnected', onDisconnect: this.disconnect, ...this.offers };
  }

  private get offers() {
    return {
      onGiveControl: this.giveControl,
      onPreview: this.socket.hasStudentPreviewFeature ? this.preview.start : undefined,
      onQuadrants: this.socket.isQuadrants ? this.giveControlSelectScreens : undefined,
    };
  }

  // Control

  giveControl = (device: DeviceInfo) => {
    if (this.socket.isMultiDisplay) this.giveControlSelectScreens(device);
    else void this.giveControlScreens(device);
  };

  giveControlSelectScreens = (device: DeviceInfo) => {
    this.pendingGiveControl = device;
    this.showGiveControlOverlay = true;
  };

  /** Whether the student is just getting control. Another request would then take the place of the student's share. */
  isGettingControl({ id }: DeviceInfo) {
    return performance.now() - (this.#granting.get(id) ?? -Infinity) < GRANT_TIMEOUT_MS;
  }

  giveControlScreens = async (device: DeviceInfo | null, screens?: number[]) => {
    if (!device || this.isGettingControl(device)) return;
    this.#granting.set(device.id, performance.now());
    device.controlRequestedAt = null;
    try {
      await this.socket.grantControlAndShare(device.id, screens);
    } catch (error) {
      this.logger.warn('could not give control to student', { error });
      this.notifications.showWarning(this.t('route_give_control.give_control_error_notification'));
      // The client has already removed the student's request for control. After this failure, the box may still have
      // it, so read the list of students again.
      void this.connectedDevices.loadDevices();
    }
    this.#granting.delete(device.id);
    // Close the panel for choosing screens, unless the user has opened it for another student meanwhile.
    if (!this.isDestroying && this.pendingGiveControl === device) this.showGiveControlOverlay = false;
  };

  hideGiveControlOverlay = () => {
    this.showGiveControlOverlay = false;
  };

  revoke = async ({ id }: DeviceInfo) => {
    const { logger, socket } = this;
    const controls = socket.controlList?.[id];
    if (!controls) {
      logger.warn('device not in control');
      return;
    }
    try {
      await socket.revokeControl(controls);
      const own = (socket.displayList ?? []).filter(
        (display) => display.client.id === id || socket.displayBelongsToDevice(id, display),
      );
      const screens = own.flatMap((display) => display.screens);
      if (screens.length > 0) await socket.displayNone(screens);
    } catch (error) {
      logger.info('control was not taken back', { error });
    }
  };

  cancelControl = ({ id }: DeviceInfo) => {
    this.socket.cancelControl(id).catch((error: unknown) => this.logger.info('the request stays', { error }));
  };

  // Removal

  disconnect = (device: DeviceInfo) => {
    this.disconnecting = device;
  };

  disconnectCancel = () => {
    this.disconnecting = null;
  };

  /** When a student has left, closes the question whether to remove that student. */
  private handleDeviceLeft = (device: DeviceInfo) => {
    if (this.disconnecting?.id === device.id) this.disconnecting = null;
  };

  disconnectConfirm = async () => {
    const { disconnecting } = this;
    if (!disconnecting) {
      this.logger.warn('could not disconnect student: no device');
      return;
    }
    try {
      await this.socket.kick(disconnecting.id);
    } catch (error) {
      this.logger.warn('could not disconnect student', { error });
      this.notifications.showWarning(this.t('route_give_control.student_disconnect_error_notification'));
    }
    // The box has removed the student from the room, or this has failed. Close the dialog that asked about it, unless
    // it now asks about another student.
    if (this.disconnecting === disconnecting) this.disconnecting = null;
  };

  disconnectAll = () => {
    this.disconnectingAll = true;
  };

  disconnectAllCancel = () => {
    this.disconnectingAll = false;
  };

  disconnectAllConfirm = async () => {
    try {
      await this.socket.kick();
    } catch (error) {
      this.logger.warn('could not disconnect all students', { error });
      this.notifications.showWarning(this.t('route_give_control.remove_all_error_notification'));
    }
    this.disconnectingAll = false;
  };
}
