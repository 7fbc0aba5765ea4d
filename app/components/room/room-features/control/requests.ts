import type DeviceInfo from '../../../../services/connected-devices/device-info.ts';
import type { Place } from '../index.ts';

const GIVE_CONTROL = 'home.rooms.room.give-control';
const PAUSE_MS = 60_000;

/**
 * Notifies the presenter when a student asks for control of the displays. A student who withdraws the request and asks
 * again is announced once a minute. A student who has had control since then is announced at once.
 */
export function announceControlRequests(screen: Place) {
  const { connectedDevices, currentUser, notifications, router, socket, t } = screen;
  const announced = new Map<string, number>();
  const handleControlRequested = ({ id, name }: DeviceInfo) => {
    if (!currentUser.isPresenter || router.currentRouteName === GIVE_CONTROL) return;
    const now = performance.now();
    if (now < (announced.get(id) ?? -Infinity) + PAUSE_MS) return;
    announced.set(id, now);
    notifications.show('give-control', t('route_room_main.control_requested_notification_icu', { name }), [
      {
        text: t('route_room_main.control_requested_button'),
        onClick: () => router.transitionTo(GIVE_CONTROL),
      },
    ]);
  };
  connectedDevices.listen(screen, { device_requested_control: handleControlRequested });
  socket.listen(screen, {
    control_list_changed: (controls) => {
      for (const id of Object.keys(controls ?? {})) announced.delete(id);
    },
  });
}
