import type PlatformService from '../index.ts';

/**
 * Is called when the user comes back to the application. Enters the user's default room if the list of rooms is open
 * and nothing is running.
 */
export function openDefaultRoom({ busy, currentUser, logger, router }: PlatformService) {
  const { defaultRoom } = currentUser;
  if (!defaultRoom || router.currentRouteName !== 'home.rooms.index' || busy.with()) return;
  logger.info('foregrounded, joining default room');
  router.transitionTo('home.rooms.room', defaultRoom.id);
}
