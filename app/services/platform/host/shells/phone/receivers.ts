import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import type { Receivers } from '../../index.ts';

export const createReceivers = ({ airplay }: PhoneApi): Receivers => ({
  announce: async ({ boxId, ipAddress, macAddress, name, pairPublicKey }, port) => {
    await airplay.spoof(name ?? '', ipAddress ?? '', macAddress ?? '', pairPublicKey ?? '', boxId ?? '', port);
    return () => void airplay.clear().catch(() => {}); // if this fails, the box stays in the menu for screen mirroring
  },
});
