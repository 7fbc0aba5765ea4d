import DuruService from '../../lib/bases/duru-service.ts';

/** Finds rooms nearby by their Bluetooth beacons. A browser page can't receive them. */
export default class BluetoothService extends DuruService {
  isSupported = false;
  bluetoothAvailable = false;
  /** `short` is the short id of a room. */
  nearbyBeacons: { short: string }[] = [];

  startScanning() {}

  stopScanning() {}
}
