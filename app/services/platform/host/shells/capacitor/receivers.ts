import type { PhoneFace } from '../../../../../../shells/phone/face.ts';
import type { Receivers } from '../../index.ts';

export const createReceivers = ({ airplay }: PhoneFace): Receivers => ({
  announce: async ({ boxId, ipAddress, macAddress, name, pairPublicKey }, port) => {
    await airplay.spoof(name ?? '', ipAddress ?? '', macAddress ?? '', pairPublicKey ?? '', boxId ?? '', port);
    return () => void airplay.clear().catch(() => {}); // it ends with the application at the latest
  },
});
