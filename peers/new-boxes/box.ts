import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

export const FACTORY_PASSWORD = 'p!x!opr!t';

/**
 * What a box does in place of answering: it refuses, says that it didn't work, says nothing, or loses its network. A
 * slow one takes its time first.
 */
export type Fault = 'refuse' | 'fail' | 'hang' | 'vanish' | 'slow';

export interface NewBoxOptions {
  mac: string;
  /** For its network and its console. */
  password?: string;
  version?: string;
  /** Which firmware it takes. */
  updateType?: string;
  hasWifi?: boolean;
  /** By the path of a request. */
  faults?: Record<string, Fault>;
}

interface Received {
  path: string;
  /** What was sent. For a firmware, this is its text. */
  body: any;
}

const FIRMWARE = 'updateupload';
const SETTINGS = ['now', 'display', 'time', 'network', 'proxy'];
const SLOW_ANSWER_MS = 16_000;
/** In ms. After new network settings a box restarts, but first it takes what else is sent. */
const RESTART_AFTER = 1000;

/** A box as it comes out of its carton. */
export class NewBox {
  mac: string;
  password: string;
  version: string;
  updateType: string;
  hasWifi: boolean;
  faults: Record<string, Fault>;
  /** Everything that it was sent, in order. */
  received: Received[] = [];
  /** It has restarted with its new settings, and opens no network of its own any more. */
  isInService = false;
  /** Its network is gone for another reason. */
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

  /** What it was sent last to this path. */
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
    if (path === 'network') setTimeout(() => this.restart(), RESTART_AFTER).unref();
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

/** The file in an upload, which must be named as boxes want it. */
const fileIn = (form: string) =>
  /name="files\[\]"; filename="update\.tar"\r\nContent-Type: application\/x-tar\r\n\r\n([^]*)\r\n--/.exec(form)?.[1];
