import { requestWakeLock, type WakeLock } from '../../../wake-lock.ts';
import type PlatformService from '../../../index.ts';
import type { NativeModules } from '../../../modules.ts';
import { createInsomnia } from '../../insomnia.ts';

/** Keeps the computer awake with the native module `insomnia`. If that fails, the page asks the browser to do it. */
export function keepAwake(modules: NativeModules, { logger }: PlatformService) {
  let lock: Promise<WakeLock | null> | undefined;
  const byPage = (on: boolean) => {
    if (on) lock = requestWakeLock(logger);
    else void lock?.then((held) => held?.release());
  };
  return createInsomnia((on) => {
    modules
      .use('insomnia')
      .then((program) => (on ? program.start() : program.stop()))
      .catch(() => byPage(on));
  });
}
