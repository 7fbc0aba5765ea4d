import Logger from '../../lib/logger/index.ts';
import { atMost } from '../../lib/util/inTime.ts';
import { loadPart } from '../../lib/util/loadPart.ts';
import type CurrentUserService from './index.ts';

/**
 * The client waits at most this long for the connection over which the backend reports changes, and then loads the
 * organisation.
 */
const TIMEOUT_MS = 1000;

/** Registers this client. When that fails, the id of the last registration is used. */
async function clientIdOf(user: CurrentUserService) {
  try {
    return (await user.updateClientCache()).id;
  } catch (error) {
    const cached = user.storage.read('cached_client_id');
    user.logger.warn('could not update client ID from API, falling back to cache', { cached, error });
    if (!cached) user.registration.scheduleRefresh();
    return cached;
  }
}

function isExpiredOffline({ identityIsValid, logger, session }: CurrentUserService) {
  if (!session.read('authenticated')?.offline) return false;
  if (identityIsValid) {
    logger.info('signed in while offline, but identity still valid');
    return false;
  }
  logger.info('signed in while offline, identity expired or missing, invalidating session');
  return true;
}

/**
 * Runs when another user or guest is signed in, or nobody any more. After each `await`, this stops if that has changed
 * again.
 */
export async function contextObserver(user: CurrentUserService) {
  const { logBackup, messages, partyKey, registration, session, storage, sync, tabLock } = user;
  // Only one browser tab at a time may show the client. If another tab does so now, wait here until it is closed.
  await tabLock.ready;
  const isCurrent = () => user.partyKey === partyKey && !user.isDestroying;
  if (!isCurrent()) return;
  if (isExpiredOffline(user)) return user.identityCheck.endSession();

  if (!user.user) {
    void storage.clearDeviceAlerts();
    sync.disconnect();
    registration.stopAddressChecks();
  }
  if (!partyKey) {
    registration.stop();
    user.identityCheck.stop();
  }
  Logger.addContext('currentUser', user.user ?? user.guest);

  if (partyKey) {
    void messages.check();
    const registered = clientIdOf(user);
    user.clientIdPromise = registered;
    const clientId = await registered;
    if (!isCurrent()) return;
    Logger.addContext('clientId', clientId);
    user.clientId = clientId;
    await atMost(sync.openSocketIo(), TIMEOUT_MS);
    if (!isCurrent()) return;
    void user.reloadOrganisation();
    void user.reloadProfiles();
    registration.startAddressChecks();
  }
  if (user.user && user.platform.host.logs) {
    loadPart(() => import('./crashes.ts'))
      .then(({ reportCrashes }) => reportCrashes(user))
      .catch((error: unknown) => user.logger.warn('crash reports could not be sent', { error }));
  }

  await user.checkIdentity();
  if (!partyKey || !isCurrent()) return;
  void logBackup.backupAndRotateLogs(true);
  user.analytics.identify(user.id, session.read('organisation')?.id ?? 'Unknown');
}
