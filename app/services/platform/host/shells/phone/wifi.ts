import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import type { Wifi } from '../../../wifi.ts';

const LOCATION = 'ACCESS_FINE_LOCATION';

/** Is only for Android. There, an application may choose the network if the user agrees. */
export const createWifi = ({ wifi }: PhoneApi): Wifi => ({
  scan: async () => {
    if (!(await wifi.request(LOCATION))) throw new Error(`need ${LOCATION} permission`);
    return wifi.scan();
  },
  connect: async (network, password) => {
    await wifi.suggest(network, password, 'WPA');
    if (!(await wifi.connect(network, password, 'WPA'))) throw new Error('user clicked no to switching wifi');
  },
  current: wifi.current,
  forget: (network, password) => wifi.removeSuggestion(network, password, 'WPA'),
});
