import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

export const FACTORY_PASSWORD = 'p!x!opr!t';

/**
 * How a box misbehaves: it refuses the request, answers that it has failed, doesn't answer, loses its network, or
 * answers late.
 */
export type Fault = 'refuse' | 'fail' | 'hang' | 'vanish' | 'slow';

export interface NewBoxOptions {
  mac: string;
  /** The password of the box's network and console. */
  password?: string;
  version?: string;
  /** The type of firmware that the box needs, as it tells the client. */
  updateType?: string;
  hasWifi?: boolean;
  /** The faults of the box, by the path of the request. */
  faults?: Record<string, Fault>;
}

interface Received {
  path: string;
  /** The record that the box got, or the text of a firmware file. */
  body: any;
}

const FIRMWARE = 'updateupload';
const SETTINGS = ['now', 'display', 'time', 'network', 'proxy'];
const SLOW_ANSWER_MS = 16_000;
/** After new network settings, a box still takes other settings for this time. Then it restarts. */
const RESTART_AFTER_MS = 1000;

/** A new box, which nobody has set up yet. */
export class NewBox {
  mac: string;
  password: string;
  version: string;
  updateType: string;
  hasWifi: boolean;
  faults: Record<string, Fault>;
  /** The settings and firmware that the box has accepted, oldest first. */
  received: Received[] = [];
  /** True when the box has restarted with its new settings. It has no network of its own any more. */
  isInService = false;
  /** True when the box has lost its network by a fault. */
  isLost = false;

  constructor({ mac, password, version, updateType, hasWifi, faults }: NewBoxOptions) {
    this.mac = mac;
    this.password = password ?? FACTORY_PASSWORD;
    this.version = version ?? '3.7.0';
    this.updateType = updateType ?? 'standard';
    this.hasWifi = hasWifi ?? true;
    this.faults = faults ?? {};
  }

  get network() {
    return `Duru-${this.mac.replaceAll(':', '').slice(-6)}`;
  }

  /** The last body that the box has accepted at this path. */
  settingsFor(path: string) {
    return this.received.findLast((one) => one.path === path)?.body as unknown;
  }

  async answer(request: IncomingMessage, response: ServerResponse) {
    const path = (request.url ?? '').slice(1);
    const bytes = await buffer(request);
    const fault = this.faults[path];
    if (fault === 'hang') return;
    if (fault === 'slow') await wait(SLOW_ANSWER_MS);
    if (fault === 'vanish') {
      this.isLost = true;
      return void request.socket.destroy();
    }
    const reply = (status: number, record: object) =>
      response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(record));
    const credentials = Buffer.from(`admin:${this.password}`).toString('base64');
    if (request.headers.authorization !== `Basic ${credentials}`) return reply(401, {});
    if (fault === 'refuse') return reply(422, {});
    if (fault === 'fail') return reply(200, { success: false });

    if (path === 'ping') return reply(200, {});
    if (path === 'identifiers') return reply(200, this.identifiers);
    if (request.method !== 'POST' || ![FIRMWARE, ...SETTINGS].includes(path)) return reply(404, {});
    if (path === FIRMWARE) {
      const text = fileIn(bytes.toString('latin1'));
      if (text === undefined) return reply(400, {});
      this.received.push({ path, body: text });
    } else {
      this.received.push({ path, body: JSON.parse(bytes.toString()) });
    }
    if (path === 'network') setTimeout(() => this.restart(), RESTART_AFTER_MS).unref();
    reply(200, { success: true });
  }

  private restart() {
    this.isInService = true;
  }

  private get identifiers() {
    const { hasWifi, mac, updateType, version } = this;
    return {
      mac_address: mac,
      ...(hasWifi && { wlan_mac: mac.replace(/^02/, '06') }),
      version,
      config: { update_type: updateType, wifi_enabled: hasWifi },
    };
  }
}

/** The text of an uploaded file. Boxes accept only this file name and type. */
const fileIn = (form: string) =>
  /name="files\[\]"; filename="update\.tar"\r\nContent-Type: application\/x-tar\r\n\r\n([^]*)\r\n--/.exec(form)?.[1];
