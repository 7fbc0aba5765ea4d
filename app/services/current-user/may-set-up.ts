import type CurrentUserService from '../current-user/index.ts';

/** Tells whether this user or guest may set up boxes and displays. */
export const maySetUp = ({ isAdmin, isBoxSetupUser, isTechnician }: CurrentUserService) =>
  isAdmin || isBoxSetupUser || isTechnician;
