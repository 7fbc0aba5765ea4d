import { registerDestructor } from '@ember/destroyable';
import { cancel, later, type Timer } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';

/** After a request for control of the displays, a student must wait for this time before the next request. */
const REQUEST_LOCK_MS = 5000;

/** The button with which a student asks for control of the displays, withdraws the request, or gives control back. */
export default class Control implements RoomAction {
  @tracked requestLocked = false;

  #requestLock?: Timer;

  constructor(private place: Place) {
    registerDestructor(place, () => cancel(this.#requestLock));
  }

  get disabled() {
    const { inControl, requestingControl } = this.place.socket;
    return this.requestLocked && !requestingControl && !inControl;
  }

  start = () => {
    const { inControl, requestingControl } = this.place.socket;
    if (requestingControl) return this.cancelRequest();
    return inControl ? this.giveUpControl() : this.requestControl();
  };

  requestControl = async () => {
    if (this.requestLocked) return;
    this.requestLocked = true;
    this.#requestLock = later(() => (this.requestLocked = false), REQUEST_LOCK_MS);
    const { notifications, socket, t } = this.place;
    try {
      await socket.requestControl();
    } catch {
      notifications.showWarning(t('route_room.request_error_notification'));
    }
  };

  cancelRequest = async () => {
    const { logger, notifications, socket, t } = this.place;
    try {
      await socket.cancelControl();
    } catch (error) {
      logger.warn('failed to cancel request', { error });
      notifications.showWarning(t('route_room.cancel_error_notification'));
    }
  };

  giveUpControl = async () => {
    const { logger, notifications, socket, t } = this.place;
    try {
      await socket.cancelControl();
    } catch (error) {
      logger.warn('failed to give up control', { error });
      notifications.showWarning(t('route_room.give_control_error_notification'));
    }
  };
}
