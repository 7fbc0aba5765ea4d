import type PlatformService from '../index.ts';

/** Whoever comes back to the application enters their default room, unless they have left something open. */
export function openDefaultRoom({ busy, currentUser, logger, router }: PlatformService) {
  const { defaultRoom } = currentUser;
  if (!defaultRoom || router.currentRouteName !== 'home.rooms.index' || busy.with()) return;
  logger.info('foregrounded, joining default room');
  router.transitionTo('home.rooms.room', defaultRoom.id);
}
