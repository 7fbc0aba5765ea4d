import DuruService from '../../lib/bases/duru-service.ts';

/** Rooms that are near. A browser page can't hear their beacons. */
export default class BluetoothService extends DuruService {
  isSupported = false;
  bluetoothAvailable = false;
  /** The short ids of the rooms whose beacons were heard. */
  nearbyBeacons: { short: string }[] = [];

  startScanning() {}

  stopScanning() {}
}
