import type { Beacon, PhoneApi } from '../../../../../../shells/phone/api.ts';
import type { BeaconScanner } from '../../../../bluetooth/scanner.ts';
import { findServiceData, SERVICE } from '../../../../bluetooth/payload.ts';

const payloadOf = ({ advertising }: Beacon) =>
  Array.isArray(advertising) ? findServiceData(advertising) : advertising.kCBAdvDataServiceData?.[SERVICE];

export const createBeacons =
  ({ beacons, on }: PhoneApi): BeaconScanner =>
  ({ available, heard, refused }) => {
    on('beacon', (beacon) => {
      available(true);
      if (beacon.name === 'Duru') heard({ key: beacon.id, rssi: beacon.rssi, payload: payloadOf(beacon) });
    });
    return {
      start: () => {
        beacons.start().catch((error: unknown) => {
          available(false);
          refused('could not start bluetooth', error);
        });
      },
      stop: () => void beacons.stop().catch((error: unknown) => refused('could not stop bluetooth', error)),
    };
  };
