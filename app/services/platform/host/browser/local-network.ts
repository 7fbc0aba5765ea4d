import type PlatformService from '../../index.ts';

/**
 * Some browsers ask the user whether a page may reach devices in the local network, such as the boxes. Schools can
 * answer for all of their users. Follows the answer, which may come late, or change.
 */
export async function followLocalNetwork(platform: PlatformService) {
  // Without HTTPS, browsers ask nobody, and call the right refused.
  if (!isSecureContext) return;
  const name = 'local-network-access' as PermissionName;
  const permission = await navigator.permissions.query({ name });
  const take = () => {
    platform.localNetworkAccess = permission.state;
    if (permission.state === 'granted') platform.trigger('local_network_allowed');
  };
  permission.addEventListener('change', take, { signal: platform.signal });
  take();
}
