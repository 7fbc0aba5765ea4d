import DuruService from '../../lib/bases/duru-service.ts';

/** Rooms that are near. A browser page can't hear their beacons. */
export default class BluetoothService extends DuruService {
  stopScanning() {}
}
