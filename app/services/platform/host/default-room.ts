import type PlatformService from '../index.ts';

/** Enters the user's default room when the user comes back to the list of rooms and nothing is running. */
export function openDefaultRoom({ busy, currentUser, logger, router }: PlatformService) {
  const { defaultRoom } = currentUser;
  if (!defaultRoom || router.currentRouteName !== 'home.rooms.index' || busy.with()) return;
  logger.info('foregrounded, joining default room');
  router.transitionTo('home.rooms.room', defaultRoom.id);
}
