import { next } from '@ember/runloop';
import config from '../../../../config/index.ts';
import type Logger from '../../../../lib/logger/index.ts';
import { inTime } from '../../../../lib/util/inTime.ts';
import { sleep } from '../../../../lib/util/sleep.ts';
import { waitUntil } from '../../../../lib/util/waitUntil.ts';
import type { BoxSetupProfile } from '../../../../services/cloud/operations/box-setup.ts';
import type PlatformService from '../../../../services/platform/index.ts';
import { findWebconsolePassword, isDuruNetwork, type Device } from './device.ts';
import { firmwareAddresses, settingsFor } from './settings.ts';
import Webconsole from './webconsole.ts';

const TIMEOUT_MS = { radio: 120_000, console: 15_000 };
const PING_PAUSE_MS = 1000;
/** A box needs this long to take its new network settings. */
const NETWORK_CHANGE_MS = 5000;

const ignore = () => {};

/** Waits for the result of a Wi-Fi command, and rejects when the command takes too long. */
const withinPatience = <Result>(wish: Promise<Result>) => inTime(wish, TIMEOUT_MS.radio);

/** Puts the firmware and the settings of a profile on new boxes. Each new box has a network of its own. */
export default class Installation {
  constructor(
    private profile: BoxSetupProfile,
    private adapter: string | null,
    private platform: PlatformService,
    /** The path of each firmware file on this device, by the address of the firmware. */
    private firmware: Map<string, string>,
    private logger: Logger,
  ) {}

  /** Returns the name of the computer's current Wi-Fi network. Rejects if the operating system doesn't tell it. */
  currentNetwork() {
    return withinPatience(this.platform.getCurrentWifiNetwork());
  }

  /** Downloads the firmware before the set-up, because nothing can be downloaded in the network of a new box. */
  async fetchFirmware() {
    for (const address of firmwareAddresses(this.profile)) {
      if (this.firmware.has(address)) continue;
      this.firmware.set(address, await this.platform.downloadFileToTempStorage(address));
    }
  }

  async leaveSetupNetwork() {
    try {
      const network = await this.currentNetwork();
      if (!isDuruNetwork(network)) return;
      await withinPatience(this.platform.forgetWifiNetwork(network, this.passwordOf(network), this.adapter));
    } catch {
      // Go on even if leaving the Wi-Fi network has failed. The computer may still be able to join the next one.
    }
  }

  private passwordOf(network: string) {
    return findWebconsolePassword(this.profile.webconsole_passwords, network, config.defaultWebconsolePassword);
  }

  /** Sends a new box its settings. Resolves with the box's MAC addresses. */
  async configure({ ssid }: Device) {
    const { newBoxes } = this.platform.host;
    if (!newBoxes) throw new Error('unavailable');
    const password = this.passwordOf(ssid);
    const webconsole = new Webconsole(newBoxes, password);
    await this.leaveSetupNetwork();
    await withinPatience(this.platform.connectToWifiNetwork(ssid, password, this.adapter));
    await waitUntil(webconsole.ping, PING_PAUSE_MS, TIMEOUT_MS.console);

    const { config: box, mac_address: mac, version, wlan_mac: wifiMac } = await webconsole.fetchIdentifiers();
    await webconsole.setNow();
    const settings = settingsFor(this.profile, version, this.logger);
    await this.updateFirmware(webconsole, settings.firmware?.[box.update_type ?? ''], settings);
    if (settings.display_settings) await webconsole.applyDisplaySettings(settings.display_settings);
    if (settings.time_settings) await webconsole.applyTimeSettings(settings.time_settings);

    const { network_settings: network, proxy_settings: proxy } = settings;
    const hasProxy = proxy.auth !== 'none';
    if (network && (box.wifi_enabled || network.iface === 'eth')) {
      // The box changes its network at once, so its answer doesn't arrive.
      webconsole.applyNetworkSettings(network).catch(ignore);
      if (hasProxy) next(() => void webconsole.applyProxySettings(proxy).catch(ignore));
      await sleep(NETWORK_CHANGE_MS);
    } else if (hasProxy) {
      await webconsole.applyProxySettings(proxy).catch(ignore);
    }
    return { mac, wifiMac };
  }

  private async updateFirmware(
    { getFirmwareUploadDetails, identifiers }: Webconsole,
    firmware: { url: string; version: string } | undefined,
    { proxy_settings }: BoxSetupProfile,
  ) {
    const filePath = firmware && this.firmware.get(firmware.url);
    if (!filePath || firmware.version === identifiers?.version || proxy_settings.auth !== 'none') return;
    const status = await this.platform.uploadFile({
      ...getFirmwareUploadDetails(),
      filename: 'update.tar',
      filePath,
      key: 'files[]',
      mimeType: 'application/x-tar',
    });
    if (status >= 400) throw new Error(`the firmware was refused with ${status}`);
  }
}
