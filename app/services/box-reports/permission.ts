import type CurrentUserService from '../current-user/index.ts';

/** Whether this user or guest may put devices into service. */
export const maySetUp = ({ isAdmin, isBoxSetupUser, isTechnician }: CurrentUserService) =>
  isAdmin || isBoxSetupUser || isTechnician;
