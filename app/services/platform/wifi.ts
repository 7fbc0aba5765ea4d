import type PlatformService from './index.ts';

/** Finds, joins and leaves Wi-Fi networks, which are given by their names. */
export interface Wifi {
  scan: (adapter: string | null) => Promise<string[]>;
  connect: (network: string, password: string, adapter: string | null) => Promise<void>;
  /** Returns the network that the device uses. Rejects when the system doesn't tell it. */
  current: () => Promise<string>;
  /** Makes the device leave the network and forget it. */
  forget: (network: string, password: string, adapter: string | null) => Promise<void>;
}

/** Logs a failure and throws it again. */
async function attempt<Result>({ logger }: PlatformService, what: string, run: () => Promise<Result>, details = {}) {
  try {
    return await run();
  } catch (error) {
    logger.error(`error while ${what}`, { error, ...details });
    throw error;
  }
}

function wifiOf({ host }: PlatformService) {
  if (!host.wifi) throw new Error('unavailable');
  return host.wifi;
}

export const scanNetworks = (platform: PlatformService, adapter: string | null) =>
  attempt(platform, 'scanning wifi networks', async () => (await platform.host.wifi?.scan(adapter)) ?? []);

export const joinNetwork = (platform: PlatformService, network: string, password: string, adapter: string | null) =>
  attempt(platform, 'connecting to wifi network', async () => wifiOf(platform).connect(network, password, adapter));

export const currentNetwork = (platform: PlatformService) =>
  attempt(platform, 'getting current wifi network', async () => (await platform.host.wifi?.current()) ?? null);

export const forgetNetwork = (platform: PlatformService, ssid: string, password: string, adapter: string | null) =>
  attempt(platform, 'forgetting wifi network', async () => wifiOf(platform).forget(ssid, password, adapter), { ssid });
