import type PlatformService from '../index.ts';

/**
 * Is called when the user opens the application's window again. Enters the user's default room, but only from the list
 * of rooms, and not while an activity such as a share runs.
 */
export function openDefaultRoom({ busy, currentUser, logger, router }: PlatformService) {
  const { defaultRoom, roomToEnter } = currentUser;
  if (!defaultRoom || !roomToEnter || router.currentRouteName !== 'home.rooms.index' || busy.with()) return;
  logger.info('foregrounded, joining default room');
  router.transitionTo('home.rooms.room', defaultRoom.id);
}
