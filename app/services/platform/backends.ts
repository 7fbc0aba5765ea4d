import type { BackendEntry } from '../../config/index.ts';

/** Where an address leads on the alternative web domain, which some networks let through in the place of the first. */
export function onDomainOf(hostname: string, address: string, domains: { primary: string; alternative: string }) {
  return hostname.endsWith(domains.alternative) ? address.replace(domains.primary, domains.alternative) : address;
}

/** The portal greets each organisation under its own host name. */
export function portalFor(portal: string, subdomain?: string) {
  const address = subdomain ? portal.replace('://', `://${subdomain}.`) : portal;
  return address.replace(/\/$/, '');
}

export function findBackend(backends: BackendEntry[], url: string) {
  return backends.find((backend) => backend.url === url);
}
