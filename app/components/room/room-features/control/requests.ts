import type { Place } from '../index.ts';

const GIVE_CONTROL = 'home.rooms.room.give-control';

/** Notifies the presenter when a student asks for control of the displays. */
export function announceControlRequests(screen: Place) {
  const { connectedDevices, currentUser, notifications, router } = screen;
  const handleControlRequested = () => {
    if (!currentUser.isPresenter || router.currentRouteName === GIVE_CONTROL) return;
    notifications.show('give-control', 'You have received a request for control.', [
      { text: 'Review', onClick: () => router.transitionTo(GIVE_CONTROL) },
    ]);
  };
  connectedDevices.listen(screen, { device_requested_control: handleControlRequested });
}
