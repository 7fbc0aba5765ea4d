/*
 * Keeps the list of devices in step with the socket. When a presenter is connected, the whole list
 * is loaded, and later socket events add, remove or update single devices in it. Listeners of this
 * service are told after the change is made, so they see the new state. It also turns shared links
 * and messages into notifications, for which the list can supply the sender's name.
 */
import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type CurrentUserService from '../current-user/index.ts';
import type FeaturesService from '../features/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type SocketService from '../socket/index.ts';
import { tolerantListP } from '../../lib/validation/tolerant.ts';
import { deviceP, type DeviceRecord } from '../socket/subjects/devices.ts';
import DeviceInfo from './device-info.ts';

interface Events {
  device_joined: [DeviceInfo];
  device_left: [DeviceInfo];
  device_requested_control: [DeviceInfo];
  device_cancelled_control: [DeviceInfo];
}

/** Lists the other devices in the room. Only presenters see them. */
export default class ConnectedDevicesService extends createTypedEvented<Events>() {
  @service declare currentUser: CurrentUserService;
  @service declare features: FeaturesService;
  @service declare notifications: NotificationsService;
  @service declare router: RouterService;
  @service declare socket: SocketService;

  @tracked deviceInfo: DeviceInfo[] = [];
  /** Is false until the room's box has listed its devices. */
  @tracked private isListed = false;

  /**
   * The handlers that are passed by name are arrow functions in fields. They exist once `super`
   * has returned, and keep their `this`.
   */
  constructor(owner: Owner) {
    super(owner);
    this.socket.on('status_changed', this.handleStatusChanged);
    this.socket.on('device_joined', this.handleJoined);
    this.socket.on('device_left', this.handleLeft);
    this.socket.on('device_requested_control', (id) => {
      // Uses the clock of `performance.now()`, because `DeviceInfo` computes the age of a request
      // with it.
      this.updateRequest(id, performance.now(), 'device_requested_control');
    });
    this.socket.on('device_cancelled_control', (id) => this.updateRequest(id, null, 'device_cancelled_control'));
    this.socket.on('control_list_changed', this.handleControlGiven);
    this.socket.on('content_shared', this.handleContentShared);
  }

  private handleStatusChanged = () => {
    const { isConnected, isConnecting } = this.socket;
    // Clear the list, because the next room may fail to list its devices, and must not show those of the last one.
    if (!(isConnected || isConnecting) || !this.currentUser.isPresenter) {
      this.deviceInfo = [];
      this.isListed = false;
    } else if (isConnected) void this.loadDevices();
  };

  /** Whether this device has left the room. Nobody but presenters can tell. */
  hasLeft(id: string) {
    // Before the list has come, an unknown id proves nothing, so the answer is false.
    return this.isListed && !this.find(id);
  }

  /**
   * A failed request or a malformed list is only logged, and leaves `deviceInfo` and `isListed` as
   * they were. That is why the caller needn't wait for the promise.
   */
  async loadDevices() {
    try {
      const { list } = await this.socket.getDevices();
      const result = tolerantListP(deviceP)(list);
      if (!result.success) return this.logger.warn('skipped the list of devices', { error: result.error.display() });
      // Each load makes new objects, so compare devices by id and not with a `DeviceInfo` from an
      // earlier load.
      this.deviceInfo = result.value.map((device) => new DeviceInfo(device));
      this.isListed = true;
    } catch (error) {
      this.logger.info('the room did not list its devices', { error });
    }
  }

  private handleJoined = (device: DeviceRecord) => {
    // A repeated join keeps the first entry with its open request, and triggers nothing. A missing
    // id counts as an empty text, just as in `DeviceInfo`.
    if (this.find(device.id ?? '')) return;
    const info = new DeviceInfo(device);
    this.deviceInfo = [...this.deviceInfo, info];
    this.trigger('device_joined', info);
  };

  private handleLeft = (id: string) => {
    const info = this.find(id);
    if (!info) return;
    this.deviceInfo = this.deviceInfo.filter((other) => other !== info);
    this.trigger('device_left', info);
  };

  /**
   * Opens a request with a time, or closes it with null. An unknown id changes nothing and
   * triggers no event.
   */
  private updateRequest(
    id: string,
    requestedAt: number | null,
    event: 'device_requested_control' | 'device_cancelled_control',
  ) {
    const info = this.find(id);
    if (!info) return;
    info.controlRequestedAt = requestedAt;
    this.trigger(event, info);
  }

  /** Removes the requests of devices that have control now. Another presenter may have granted them. */
  private handleControlGiven = (controls: Record<string, number[]> | null) => {
    for (const info of this.deviceInfo) {
      // Only the presence of the id counts, not the numbers under it. `Object.hasOwn` keeps
      // inherited names such as `constructor` from matching. No event is triggered here; the
      // tracked field alone shows the change.
      if (controls && Object.hasOwn(controls, info.id)) info.controlRequestedAt = null;
    }
  };

  private handleContentShared = (kind: 'link' | 'message', name?: string | null, id?: string | null) => {
    // Skips what this device has shared itself, and also links if `hasShareMessage` is on.
    if (id === this.currentUser.sessionId || (kind === 'link' && this.features.hasShareMessage)) return;
    // Those who aren't presenters have an empty list, so without a name in the event they read
    // "Somebody has shared a link with the room."
    const sharer = name ?? this.find(id)?.name ?? 'Somebody';
    const what = kind === 'link' ? 'Link' : 'Message';
    const open = () => this.router.transitionTo(`home.rooms.room.share-${kind}`);
    this.notifications.show(kind, `${sharer} has shared a ${kind} with the room.`, [
      { text: `View ${what}`, onClick: open },
    ]);
  };

  /**
   * Null or undefined finds nothing, because the id of a `DeviceInfo` is a text.
   */
  private find(id?: string | null) {
    return this.deviceInfo.find((info) => info.id === id);
  }
}
