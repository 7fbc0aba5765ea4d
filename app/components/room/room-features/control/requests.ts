import type DeviceInfo from '../../../../services/connected-devices/device-info.ts';
import type { Place } from '../index.ts';

const GIVE_CONTROL = 'home.rooms.room.give-control';
const PAUSE_MS = 60_000;
/** A notice stays for this long. If a whole class asks, only the first notices name a student. */
const TOGETHER_MS = 5000;
const MOST_NAMES = 2;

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
    const isNamed = [...announced.values()].filter((at) => now - at < TOGETHER_MS).length < MOST_NAMES;
    announced.set(id, now);
    const text = isNamed
      ? t('route_room_main.control_requested_notification_icu', { name })
      : t('route_room_main.control_requested_by_several_notification');
    notifications.show('give-control', text, [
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
