import Logger from '../../../../lib/logger/index.ts';
import { booleanP, objectP, optionalP, stringP, validate, type Validated } from '../../../../lib/validation/index.ts';
import type { NewBoxes } from '../../../../services/platform/host/index.ts';

/** All new boxes have this address, because each of them has a network of its own. */
const ADDRESS = 'http://192.168.123.1';

/** Boxes of this version answer that they have refused their new settings, although they have taken them. */
const PESSIMIST = '3.6.0';

const identifiersP = objectP({
  mac_address: stringP,
  wlan_mac: optionalP(stringP),
  version: stringP,
  config: objectP({ update_type: optionalP(stringP), wifi_enabled: optionalP(booleanP) }),
});

type Identifiers = Validated<typeof identifiersP>;

const NETWORK_DEFAULTS = {
  autoneg: 'auto1000',
  dhcp: true,
  fallback: true,
  gateway: '',
  ip: '',
  nameserver1: '',
  nameserver2: '',
  roaming_signal_threshold: '',
  subnet: '',
  wpa_scan_ssid: false,
};

/** Talks to the web console of a new box, which takes the settings. The computer must be in the network of this box. */
export default class Webconsole {
  identifiers: Identifiers | null = null;
  logger = Logger.createWithName('Webconsole');

  constructor(
    private boxes: NewBoxes,
    private password: string,
  ) {}

  private get authorization() {
    return `Basic ${btoa(`admin:${this.password}`)}`;
  }

  ping = async () => {
    try {
      await this.doRequest('GET', 'ping');
      return true;
    } catch {
      return false;
    }
  };

  async fetchIdentifiers() {
    this.identifiers = validate(await this.doRequest('GET', 'identifiers'), identifiersP);
    return this.identifiers;
  }

  setNow() {
    return this.doPostRequest('now', { time: Date.now(), time_zone: '' });
  }

  applyDisplaySettings(settings: object) {
    return this.doPostRequest('display', settings);
  }

  applyTimeSettings(settings: object) {
    return this.doPostRequest('time', { timeserver2: '', ...settings });
  }

  applyNetworkSettings(settings: object) {
    return this.doPostRequest('network', { ...NETWORK_DEFAULTS, ...settings });
  }

  applyProxySettings(settings: object) {
    return this.doPostRequest('proxy', settings);
  }

  getFirmwareUploadDetails = () => {
    return { headers: { Authorization: this.authorization }, url: `${ADDRESS}/updateupload` };
  };

  private async doPostRequest(path: string, body: object) {
    const reply = await this.doRequest('POST', path, body);
    if ((reply as { success?: unknown } | null)?.success === true) return reply;
    if (this.identifiers?.version !== PESSIMIST) throw new Error(`${path} response was unsuccessful`);
    this.logger.warn(`ignoring unsuccessful response from ${PESSIMIST} box`, { path });
    return reply;
  }

  /**
   * Sends a request to the box. The log gets neither its body nor its headers, because they hold the keys of the
   * school's networks and the box's password.
   */
  private async doRequest(method: string, path: string, body?: object): Promise<unknown> {
    this.logger.info('sending request', { method, path });
    try {
      const headers = { Authorization: this.authorization, 'Content-Type': 'application/json' };
      const { status, text } = await this.boxes.ask({
        method,
        url: `${ADDRESS}/${path}`,
        headers,
        body: body && JSON.stringify(body),
      });
      if (status < 200 || status > 299) {
        this.logger.warn('request not ok', { path, status });
        throw new Error(`response status was ${status}`);
      }
      const reply: unknown = JSON.parse(text);
      this.logger.info('request completed', { path, reply });
      return reply;
    } catch (error) {
      this.logger.warn('request error', { error: String(error), path });
      throw error;
    }
  }
}
