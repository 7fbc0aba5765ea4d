import type { Place } from '../index.ts';

const GIVE_CONTROL = 'home.rooms.room.give-control';

/** Notifies the presenter when a student asks for control of the displays. */
export function announceControlRequests(screen: Place) {
  const { connectedDevices, currentUser, notifications, router, t } = screen;
  const handleControlRequested = () => {
    if (!currentUser.isPresenter || router.currentRouteName === GIVE_CONTROL) return;
    const review = {
      text: t('route_room_main.control_requested_button'),
      onClick: () => router.transitionTo(GIVE_CONTROL),
    };
    // The same notice again takes the place of the last one, so a whole class covers nothing.
    notifications.show('give-control', t('route_room_main.control_requested_notification'), [review]);
  };
  connectedDevices.listen(screen, { device_requested_control: handleControlRequested });
}
