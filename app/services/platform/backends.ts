import type { BackendEntry } from '../../config/index.ts';
import type PlatformService from './index.ts';

/**
 * Some networks block the backend's primary domain. A page that was loaded from the alternative domain therefore sends
 * its requests to the alternative domain, too.
 */
export function onDomainOf(hostname: string, address: string, domains: { primary: string; alternative: string }) {
  return hostname.endsWith(domains.alternative) ? address.replace(domains.primary, domains.alternative) : address;
}

/** Returns the address of the portal, the backend's website. An organisation can have its own host name there. */
export function portalFor(portal: string, subdomain?: string | null) {
  const address = subdomain ? portal.replace('://', `://${subdomain}.`) : portal;
  return address.replace(/\/$/, '');
}

export function findBackend(backends: BackendEntry[], url: string) {
  return backends.find((backend) => backend.url === url);
}

/** Changes to another backend. This signs the user out, because an account belongs to one backend. */
export async function switchBackend(platform: PlatformService, url: string) {
  const { currentUser, intl, logger, notifications, router, storage } = platform;
  const backend = findBackend(platform.backends, url)?.name ?? 'Unknown';
  const text = intl.t('service_platform.switching_backend_notification_icu', { backend });
  // Keep the notice about the new backend when the screen changes: the user is sent to the list of organisations at
  // once.
  notifications.show('settings-outline', text, [], { persistAfterTransition: true });
  logger.info(`switching backend to ${url}`);
  await storage.write('backend', url);
  currentUser.invalidateOrganisation();
  router.refresh();
}
