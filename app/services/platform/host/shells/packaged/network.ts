import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import type PlatformService from '../../../index.ts';

const PRIVATE = /^(?:10\.\d+|172\.(?:1[6-9]|2\d|3[01])|192\.168)\.\d+\.\d+$/;

/** Returns this device's address in its private network. Prefers the address of the Wi-Fi adapter. */
export async function localAddress({ system }: PackagedAppApi, { logger }: PlatformService) {
  const adapters = await system.addresses();
  const usable = adapters.filter(({ address }) => PRIVATE.test(address));
  const target = usable.find(({ adapter }) => /wlan/i.test(adapter)) ?? usable[0];
  if (target) logger.info('target local interface', { target });
  else logger.error('no private ip found', { adapters });
  return target?.address ?? null;
}
