import { registerDestructor } from '@ember/destroyable';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import Holds from '../../lib/util/holds.ts';
import type PlatformService from '../platform/index.ts';
import { parsePayload, type RoomBeacon } from './payload.ts';
import type { Heard } from './scanner.ts';

/** When the list of nearby rooms is updated, beacons that are older than this are left out. */
const FORGET_AFTER_MS = 120_000;
const SYSTEMS = ['windows', 'mac', 'ios', 'android'];

interface HeardBeacon extends RoomBeacon {
  lastAdvertisedTime: number;
  rssi: number;
}

/** Finds rooms nearby: boxes send Bluetooth beacons with the short ids of their rooms. */
export default class BluetoothService extends DuruService {
  @service declare platform: PlatformService;

  @tracked bluetoothAvailable = false;
  /** The rooms nearby, each once, the strongest signal first. */
  @tracked nearbyBeacons: RoomBeacon[] = [];

  beacons = new Map<string, HeardBeacon>();
  isScanning = false;

  /** Windows slows down its Wi-Fi during a scan, so there the client scans only for a short time in each period. */
  scanIntervalsPeriodMs = 300_000;
  scanIntervalsDurationMs = 15_000;

  #followers = new Holds<'nearby rooms'>(() => this.stopScanning());
  #period?: number;
  #pause?: number;
  #scanner?: { start: () => void; stop: () => void };

  protected created() {
    this.#scanner = this.platform.host.beacons?.({
      available: (now) => void (this.bluetoothAvailable = now),
      heard: this.handleBeaconFound,
      refused: (what, error) => this.logger.warn(what, { error }),
    });
    if (this.isScanning) this.#begin();
  }

  willDestroy() {
    super.willDestroy();
    this.stopScanning();
  }

  get isSupported() {
    return SYSTEMS.includes(this.platform.platform);
  }

  /** Scans until the `follower`, and every other one, is destroyed. */
  scanFor(follower: object) {
    registerDestructor(follower, this.#followers.hold('nearby rooms'));
    this.startScanning();
  }

  startScanning() {
    if (this.isScanning) return;
    this.logger.info('start scanning');
    this.isScanning = true;
    this.#begin();
  }

  stopScanning() {
    clearInterval(this.#period);
    clearTimeout(this.#pause);
    if (!this.isScanning) return;
    this.logger.info('stop scanning');
    this.isScanning = false;
    this.#scanner?.stop();
    this.beacons.clear();
    this.nearbyBeacons = [];
  }

  #begin() {
    if (this.platform.platform !== 'windows') return this.#scanner?.start();
    this.#scanForAWhile();
    this.#period = window.setInterval(() => this.#scanForAWhile(), this.scanIntervalsPeriodMs);
  }

  #scanForAWhile() {
    this.#scanner?.start();
    this.#pause = window.setTimeout(() => this.#scanner?.stop(), this.scanIntervalsDurationMs);
  }

  private handleBeaconFound = ({ key, payload, rssi }: Heard) => {
    const beacon = payload && parsePayload(payload);
    if (!beacon || !this.isScanning) return;
    const now = performance.now();
    this.beacons.set(key, { ...beacon, lastAdvertisedTime: now, rssi });

    const strongest = new Map<string, HeardBeacon>();
    for (const heard of this.beacons.values()) {
      if (now - heard.lastAdvertisedTime > FORGET_AFTER_MS) continue;
      const known = strongest.get(heard.shortId);
      if (!known || heard.rssi > known.rssi) strongest.set(heard.shortId, heard);
    }
    const sorted = [...strongest.values()].sort((one, other) => other.rssi - one.rssi);
    this.nearbyBeacons = sorted.map(({ roomCode, shortId }) => ({ roomCode, shortId }));
  };
}
