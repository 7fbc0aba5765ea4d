import { isNotFound } from '../cloud/failure.ts';
import { forgetVideoConfig } from '../current-user/video-config.ts';
import type { SavedUser } from '../storage/settings.ts';
import type PlatformService from './index.ts';

export type Credentials = Pick<SavedUser, 'authToken' | 'email' | 'organisationId'>;
export type Direction = 'next' | 'previous';

const NOTICE_MS = 1500;
const STAYS = { persistAfterTransition: true };

/**
 * Signs a user in by a token instead of a password. If another user is signed in, signs them out first. Failures are
 * shown to the user, not thrown.
 */
export async function authenticateUser(platform: PlatformService, credentials: Credentials, retryOnFail = false) {
  if (platform.authenticatingUser) return;
  platform.authenticatingUser = true;
  try {
    await signIn(platform, credentials, retryOnFail ? 2 : 1);
  } finally {
    platform.authenticatingUser = false;
  }
}

/** Resolves with undefined when the user must give up, and has been told why. */
async function findOrganisation({ cloud, intl, logger, notifications }: PlatformService, organisationId: string) {
  try {
    return (await cloud.getOrganisation(organisationId)).organisation;
  } catch (error) {
    logger.warn('error while looking up organisation', { error, organisationId });
    const text = intl.t('service_platform.invalid_org_error_notification_icu', { organisationId });
    if (isNotFound(error)) notifications.showWarning(text, [], STAYS);
    else cloud.timeoutErrorAlert();
    return undefined;
  }
}

async function signIn(platform: PlatformService, credentials: Credentials, tries: number): Promise<void> {
  const { cloud, currentUser, intl, logger, notifications, session } = platform;
  const { authToken, email, organisationId } = credentials;
  const organisation = await findOrganisation(platform, organisationId);
  if (!organisation) return;
  const names = { email, organisation: organisation.name ?? '' };
  try {
    if (session.isAuthenticated) {
      // Verify the other user first: if the backend refuses, the present user must stay signed in.
      const { user } = await cloud.verifyUser(email, authToken);
      // The same user has come with a new token. Their session goes on.
      if (user.id !== currentUser.user?.id) {
        await session.invalidate();
        forgetVideoConfig(platform);
      }
    }
    await session.cleanUp;
    session.write('organisation', organisation);
    if (!(await session.signIn('authenticator:devise', { email, token: authToken }))) return;
    const text = intl.t('service_platform.switching_user_notification_icu', names);
    notifications.show('information', text, [], { ...STAYS, duration: NOTICE_MS });
  } catch (error) {
    logger.warn('error while authenticating', { email, error, organisationId, retryOnFail: tries > 1 });
    if (tries > 1) return signIn(platform, credentials, tries - 1);
    const text = intl.t('service_platform.invalid_log_in_error_notification_icu', names);
    notifications.showWarning(text, [], STAYS);
  }
}

/**
 * Returns the index of the entry before the current one for "next", and of the entry after it for "previous". The first
 * and the last entry of the list are neighbours, too.
 */
export function neighbour(current: number, count: number, direction: Direction) {
  if (current < 0) return 0;
  return (current + (direction === 'next' ? -1 : 1) + count) % count;
}

export async function switchUser(platform: PlatformService, direction: Direction) {
  const { currentUser, logger, storage } = platform;
  const users = storage.savedUsersForBackend;
  const { auth_token, email } = currentUser.user ?? {};
  const currentUserIndex = users.findIndex((user) => user.email === email && user.authToken === auth_token);
  const target = users[neighbour(currentUserIndex, users.length, direction)];
  if (!target || (currentUserIndex === 0 && users.length === 1)) return;
  const listed = users.map(({ backend, email, label, organisationId }) => ({ backend, email, label, organisationId }));
  logger.info('switching user', { currentUserIndex, nextOrPrevious: direction, users: listed });
  await authenticateUser(platform, target, true);
}

/**
 * Changes to the backend after the current one ("next") or before it. Then signs in a user who is saved for that
 * backend, if there is one.
 */
export async function switchBackendAndUser(platform: PlatformService, direction: Direction) {
  const { backend, backends, logger, storage } = platform;
  if (storage.savedUsers.length === 0) return;
  logger.info('traversing multiverse');
  const current = backends.findIndex(({ url }) => url === backend);
  const target = backends[neighbour(current, backends.length, direction === 'next' ? 'previous' : 'next')];
  if (!target) return;
  await platform.setBackend(target.url);
  await platform.session.cleanUp;
  if (storage.getUsersForBackend(target.url).length > 0) await switchUser(platform, 'next');
}
