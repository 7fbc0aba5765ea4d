import type { BackendEntry } from '../../config/index.ts';
import type PlatformService from './index.ts';

/** Where an address leads on the alternative web domain, which some networks let through in the place of the first. */
export function onDomainOf(hostname: string, address: string, domains: { primary: string; alternative: string }) {
  return hostname.endsWith(domains.alternative) ? address.replace(domains.primary, domains.alternative) : address;
}

/** The portal greets each organisation under its own host name. */
export function portalFor(portal: string, subdomain?: string | null) {
  const address = subdomain ? portal.replace('://', `://${subdomain}.`) : portal;
  return address.replace(/\/$/, '');
}

export function findBackend(backends: BackendEntry[], url: string) {
  return backends.find((backend) => backend.url === url);
}

/** Signs out, since nobody's sign-in holds at another backend. */
export async function switchBackend(platform: PlatformService, url: string) {
  const { currentUser, intl, logger, notifications, router, storage } = platform;
  const backend = findBackend(platform.backends, url)?.name ?? 'Unknown';
  notifications.show('settings-outline', intl.t('service_platform.switching_backend_notification_icu', { backend }));
  logger.info(`switching backend to ${url}`);
  await storage.setUnknownProperty('backend', url);
  currentUser.invalidateOrganisation();
  router.refresh();
}
