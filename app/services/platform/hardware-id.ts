import config from '../../config/index.ts';
import Logger from '../../lib/logger/index.ts';
import { firstScreen } from '../../lib/util/firstScreen.ts';
import { sha256FromString } from '../../lib/util/sha256FromString.ts';
import { uuid } from '../../lib/util/uuid.ts';

/** The same for this browser whenever it is asked, and another one on other machines. It keeps the page busy. */
async function getFingerprint() {
  await firstScreen;
  const { load } = await import('@fingerprintjs/fingerprintjs');
  const { visitorId } = await (await load()).get();
  return visitorId;
}

export async function getLocalStorageHardwareId(logger: Logger) {
  const known = localStorage.getItem(config.hardwareKey);
  if (known) return known;
  const fingerprint = await getFingerprint().catch((error: unknown) => {
    // Content blockers keep such libraries away. Any id will do, as long as it stays the same.
    logger.warn('no fingerprint, taking a random id', { error });
    return uuid();
  });
  const id = `browser-${fingerprint}`;
  localStorage.setItem(config.hardwareKey, id);
  return id;
}

/** What backend and boxes know this device by: a digest of what it calls itself. */
export async function hashHardwareId(rawId: Promise<string>) {
  const originalHardwareId = (await rawId).toLowerCase();
  Logger.addContext('originalHardwareId', originalHardwareId);
  const hardwareId = await sha256FromString(originalHardwareId);
  Logger.addContext('hardwareId', hardwareId);
  return hardwareId;
}
