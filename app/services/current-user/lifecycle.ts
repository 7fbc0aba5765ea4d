import Logger from '../../lib/logger/index.ts';
import { atMost, inTime } from '../../lib/util/inTime.ts';
import { sleep } from '../../lib/util/sleep.ts';
import type CurrentUserService from './index.ts';

/** An overloaded backend must not hold up the start: after this time, the client goes on without its answer. */
const TIMEOUT_MS = 1000;
/** The client looks this often, with this pause, for a network before it ends an expired session. */
const MOST_TRIES = 20;
const PAUSE_MS = 3000;

/** Registers this client. When that fails, the id of the last registration is used. */
async function clientIdOf(user: CurrentUserService) {
  try {
    return (await user.updateClientCache()).id;
  } catch (error) {
    const cached = user.storage.read('cached_client_id');
    user.logger.warn('could not update client ID from API, falling back to cache', { cached, error });
    if (!cached) user.network.retries.report(user.registration.refresh, false);
    return cached;
  }
}

/**
 * Ends the session of a user whom the client couldn't verify, and whose identity has expired, if there is no network.
 * Resolves with true when it has ended the session.
 */
async function endIfExpiredOffline(user: CurrentUserService, isCurrent: () => boolean) {
  const { cloud, logger, session } = user;
  if (!session.read('authenticated')?.offline) return false;
  if (user.identityIsValid) {
    logger.info('signed in while offline, but identity still valid');
    return false;
  }
  // When a computer starts, its network may come later than the client. So ask again for a while.
  for (let tries = 1; !(await cloud.isReachable()); tries++) {
    // Some networks report their failure only after minutes. Meanwhile, the user may be in the middle of a lesson.
    if (!isCurrent() || user.identityIsValid || user.socket.isConnected) return false;
    if (tries < MOST_TRIES) await sleep(PAUSE_MS);
    else {
      logger.info('signed in while offline, identity expired or missing, invalidating session');
      await user.identityCheck.endSession();
      return true;
    }
  }
  // The backend may be overloaded. If it refuses the user, the check of the identity ends the session.
  logger.info('signed in without an answer of the backend, but a server is there');
  return false;
}

/**
 * Runs when another user or guest is signed in, or nobody any more. After each `await`, this stops if that has changed
 * again.
 */
export async function contextObserver(user: CurrentUserService) {
  const { logBackup, messages, partyKey, registration, session, storage, sync, tabLock } = user;
  const isSameParty = user.watchParty();
  // Only one browser tab at a time may show the client. If another tab does so now, wait here until it is closed.
  await tabLock.ready;
  const isCurrent = () => isSameParty() && !user.isDestroying;
  if (!isCurrent()) return;
  const hasEnded = await inTime(endIfExpiredOffline(user, isCurrent), TIMEOUT_MS).catch(() => false);
  if (hasEnded || !isCurrent()) return;

  if (user.isGuest) void storage.clearDeviceAlerts();
  if (!user.user) {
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
    import('./crashes.ts')
      .then(({ reportCrashes }) => reportCrashes(user))
      .catch((error: unknown) => user.logger.warn('crash reports could not be sent', { error }));
  }

  await user.checkIdentity();
  if (!partyKey || !isCurrent()) return;
  void logBackup.backupAndRotateLogs(true);
  user.analytics.identify(user.id, session.read('organisation')?.id ?? 'Unknown');
}
