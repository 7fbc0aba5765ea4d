import config from '../../config/index.ts';
import type { KeyValueStore } from '../../lib/device-storage/key-value-store.ts';
import Logger from '../../lib/logger/index.ts';
import { firstScreen } from '../../lib/util/firstScreen.ts';
import { sha256FromString } from '../../lib/util/sha256FromString.ts';
import { uuid } from '../../lib/util/uuid.ts';

/**
 * Computes an id of this browser on this machine. The computation blocks the page for a moment, so it begins only when
 * the first screen is visible.
 */
async function getFingerprint() {
  await firstScreen;
  const { load } = await import('@fingerprintjs/fingerprintjs');
  const { visitorId } = await (await load()).get();
  return visitorId;
}

/** The page's own storage, which some browsers refuse. The client then makes the id of this device at each start. */
const pageTexts = {
  read(key: string) {
    try {
      return localStorage.getItem(key);
    } catch {
      return null;
    }
  },
  write(key: string, text: string) {
    try {
      localStorage.setItem(key, text);
    } catch {
      // The id counts all the same. Without it, the backend couldn't send this client any alarm.
    }
  },
};

/** Earlier versions stored the fingerprint alone. */
const isFingerprintOnly = (id: string) => /^browser-[^-]+$/.test(id);

/**
 * Returns the id that the client has stored for this device. The first call makes this id. It has a random part, because
 * the browsers of equal computers have the same fingerprint. The backend would take them for one client, and not send an
 * alarm to a computer when the user of another one has acknowledged it.
 */
export async function getStoredHardwareId(logger: Logger, texts: Pick<KeyValueStore, 'read' | 'write'> = pageTexts) {
  const known = await texts.read(config.hardwareKey);
  if (known && !isFingerprintOnly(known)) return known;
  const fingerprint = await getFingerprint().catch((error: unknown) => {
    // Content blockers may block the library that computes it.
    logger.warn('no fingerprint, taking a random id', { error });
    return 'unknown';
  });
  const id = `browser-${fingerprint}-${uuid()}`;
  await texts.write(config.hardwareKey, id);
  return id;
}

/** The backend identifies this device by the SHA-256 digest of its original id. The client's logs contain both. */
export async function hashHardwareId(rawId: Promise<string>) {
  const originalHardwareId = (await rawId).toLowerCase();
  Logger.addContext('originalHardwareId', originalHardwareId);
  const hardwareId = await sha256FromString(originalHardwareId);
  Logger.addContext('hardwareId', hardwareId);
  return hardwareId;
}
