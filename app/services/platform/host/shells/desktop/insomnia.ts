import { requestWakeLock, type WakeLock } from '../../../wake-lock.ts';
import type PlatformService from '../../../index.ts';
import type { NativeModules } from '../../../modules.ts';
import { createInsomnia } from '../../insomnia.ts';

/** A program of the application keeps the computer awake. Where it is missing, the page does, as in a browser. */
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
