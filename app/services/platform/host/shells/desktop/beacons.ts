import { arrayP, numberP, objectP, optionalP, stringP } from '../../../../../lib/validation/index.ts';
import { SERVICE } from '../../../../bluetooth/payload.ts';
import type { BeaconScanner } from '../../../../bluetooth/scanner.ts';
import type { NativeModules } from '../../../modules.ts';
import type { Rights } from '../../index.ts';

const deviceP = objectP({
  id: stringP,
  rssi: numberP,
  localName: optionalP(stringP),
  serviceData: optionalP(arrayP(objectP({ uuid: stringP, data: arrayP(numberP) }))),
});

/**
 * Tells whether the client may begin to use Bluetooth. While the user of a Mac hasn't decided, it may, because macOS
 * then asks. But macOS doesn't ask if a developer has started the application from its sources, so then it may not.
 */
async function mayListen(rights: Rights | null, isPackaged: boolean) {
  if (!rights) return true;
  const { bluetooth: status = 'unknown' } = await rights.read();
  return status === 'authorized' || (isPackaged && status !== 'denied' && status !== 'restricted');
}

/** Hears the beacons of boxes through the module `bluetooth`, which also tells whether the adapter is on. */
export const createBeacons =
  (modules: NativeModules, rights: Rights | null, isPackaged: boolean): BeaconScanner =>
  ({ available, heard, refused }) => {
    let isOn = false;
    let isWanted = false;
    const call = async (name: 'start' | 'stop') => {
      try {
        const module = await modules.use('bluetooth');
        await module[name](SERVICE);
      } catch (error) {
        refused(`could not ${name} bluetooth`, error);
      }
    };
    const switched = (on: boolean) => {
      isOn = on;
      available(on);
      if (on && isWanted) void call('start');
    };

    modules.listen('bluetooth', (event, data) => {
      if (event === 'state') switched(data === 'poweredOn');
      if (event === 'ended') switched(false);
      if (event === 'warning') refused('bluetooth', data);
      const device = event === 'heard' ? deviceP(data) : null;
      if (!device?.success || device.value.localName !== 'Duru') return;
      const { id, rssi, serviceData = [] } = device.value;
      const payload = serviceData.find(({ uuid }) => uuid.toUpperCase() === SERVICE)?.data;
      // A box can serve several rooms, and sends a beacon for each of them. So the key also contains the room's short
      // id.
      heard({ key: `${id}-${payload?.slice(1, 9).join()}`, rssi, payload });
    });
    const isAllowed = mayListen(rights, isPackaged);

    return {
      start: () => {
        isWanted = true;
        if (isOn) return void call('start');
        // Start the module `bluetooth`. It first reports whether the Bluetooth adapter is on. If it is, `switched`
        // begins to listen for beacons.
        void isAllowed
          .then(async (allowed) => void (allowed && (await modules.use('bluetooth'))))
          .catch((error: unknown) => refused('could not start bluetooth', error));
      },
      stop: () => {
        isWanted = false;
        if (isOn) void call('stop');
      },
    };
  };
