import type { RoomAction } from '../actions.ts';
import type { Place } from '../index.ts';

/** The button with which a student asks for control of the displays, withdraws the request, or gives control back. */
export default class Control implements RoomAction {
  constructor(private place: Place) {}

  get disabled() {
    return this.place.socket.mustWaitToRequest;
  }

  start = () => {
    const { inControl, requestingControl } = this.place.socket;
    if (requestingControl) return this.cancelRequest();
    return inControl ? this.giveUpControl() : this.requestControl();
  };

  requestControl = async () => {
    const { notifications, socket, t } = this.place;
    if (socket.requestLocked) return;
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
