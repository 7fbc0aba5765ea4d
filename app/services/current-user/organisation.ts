import { askTwice } from '../../lib/util/askTwice.ts';
import { isNotFound } from '../cloud/failure.ts';
import type CurrentUserService from './index.ts';
import { applyOrganisationDefaults, forgetVideoConfig } from './video-config.ts';

const wantedId = ({ session }: CurrentUserService) =>
  session.read('identity')?.organisation_id.toString() ?? session.read('organisation')?.id;

/**
 * The answer that the organisation doesn't exist (404) may be wrong. So the client asks again after this pause, and
 * forgets the organisation only after a second such answer.
 */
const CONFIRMED_AFTER_MS = 5000;

/** Loads the selected organisation again. Never rejects. */
export async function reloadOrganisation(user: CurrentUserService) {
  const { cloud, logger, session, sync } = user;
  const id = wantedId(user);
  if (!id) return;
  // The user may choose another organisation before the answer comes.
  const isCurrent = () => wantedId(user) === id;
  const isMissing = (error: unknown) => isCurrent() && isNotFound(error);
  try {
    const { organisation } = await askTwice(() => cloud.getOrganisation(id), isMissing, CONFIRMED_AFTER_MS);
    if (!isCurrent()) return;
    session.write('organisation', organisation);
    if (!user.enableSyncServiceConnection) sync.disconnect();
    // At the start, the link opens as soon as this client is registered. Without an id, an attempt would count as a lost
    // connection, and the client would load everything again.
    else if (user.clientId) void sync.openSocketIo();
  } catch (error) {
    if (isMissing(error)) {
      logger.info('clearing selected organisation');
      invalidateOrganisation(user);
    }
    logger.warn('failed to update selected organisation', { error });
  }
}

/** Forgets the organisation and signs the user out. If nobody is signed in, opens the list of organisations. */
export function invalidateOrganisation({ platform, router, session }: CurrentUserService) {
  forgetVideoConfig(platform);
  session.write('organisation', undefined);
  if (session.isAuthenticated) void session.invalidate();
  else router.transitionTo('select-org');
}

/** Runs each time when the stored record of the organisation is replaced or removed. */
export function organisationObserver(user: CurrentUserService) {
  const { bluetooth, platform, session, storage, versionCheck } = user;
  platform.refreshLocale();
  if (!session.read('organisation')) return;

  void versionCheck.check();
  applyOrganisationDefaults(platform, user.rawVideoConfig);

  const toolbar = storage.content.toolbar_after_sharing;
  if (platform.hasBrowserToolbar && toolbar !== undefined) {
    void storage.write('toolbar_after_sharing', undefined);
    platform.setConfig('browser_toolbar_after_sharing', toolbar ? 'enabled' : 'disabled');
  }
  if (!user.enableBluetooth) bluetooth.stopScanning();
}
