import { service } from '@ember/service';
import config from '../../config/index.ts';
import DuruService from '../../lib/bases/duru-service.ts';
import type PlatformService from '../platform/index.ts';
import type { UserData } from '../session/data.ts';

/** The page's boot script reads it too, before the client exists. */
export const CLIENT_VERSION_STORAGE_KEY = 'duru:client_version';

/** A version is the name of a folder. Nothing else that may be stored there must lead the page anywhere. */
export const isUsablePin = (version: string) => /^[\w.+-]+$/.test(version) && /[a-z\d]/i.test(version);

/** Where this address leads with the version; null when it is there already. */
export function versionAddress(version: string | null, { hash, pathname, search }: Location | URL) {
  if (!version || !isUsablePin(version) || version === config.appVersion) return null;
  const folder = `/${version}/`;
  return pathname.startsWith(folder) ? null : folder + search + hash;
}

/** Opens the version of the client that the backend has chosen for a user. Only web pages can change theirs. */
export default class VersionRedirectService extends DuruService {
  @service declare platform: PlatformService;

  get desiredVersion() {
    try {
      return localStorage.getItem(CLIENT_VERSION_STORAGE_KEY)?.trim() || null;
    } catch (error) {
      this.logger.warn('failed to read desired client version', { error });
      return null;
    }
  }

  setDesiredVersion(version: string | null | undefined) {
    const wanted = version?.trim();
    try {
      if (wanted) localStorage.setItem(CLIENT_VERSION_STORAGE_KEY, wanted);
      else localStorage.removeItem(CLIENT_VERSION_STORAGE_KEY);
    } catch (error) {
      this.logger.warn('failed to persist desired client version', { error, version });
    }
  }

  /** Null removes the choice; a user without the field leaves it as it is. */
  setDesiredVersionFromUser({ client_pwa_version }: UserData) {
    if (client_pwa_version !== undefined) this.setDesiredVersion(client_pwa_version);
  }

  redirectIfNeeded() {
    if (config.environment === 'test' || this.platform.wrapper !== 'browser') return;
    const target = versionAddress(this.desiredVersion, location);
    if (!target) return;
    this.logger.info('redirecting to pinned client version', { pin: this.desiredVersion, target });
    location.replace(target);
  }

  applyFromUser(user: UserData) {
    this.setDesiredVersionFromUser(user);
    this.redirectIfNeeded();
  }
}
