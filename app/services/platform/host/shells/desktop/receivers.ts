import type { NativeModules } from '../../../modules.ts';
import type { Receivers } from '../../index.ts';

const numbersIn = (text: string, separator: string, base: number) =>
  text.split(separator).map((part) => Number.parseInt(part, base));

export const createReceivers = (modules: NativeModules): Receivers => ({
  announce: async ({ boxId, ipAddress, macAddress, name, pairPublicKey }, port) => {
    const module = await modules.use('dnsspoof');
    const address = numbersIn(ipAddress ?? '', '.', 10);
    await module.spoof(address, numbersIn(macAddress ?? '', ':', 16), name, pairPublicKey ?? '', boxId, port);
    // `clear` may fail because the native module has crashed. The system's menu for screen mirroring then doesn't show
    // the box any more, either.
    return () => void module.clear().catch(() => {});
  },
});
