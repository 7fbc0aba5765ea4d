import type { Displays } from '../../../platform/host/index.ts';
import type { NativeModules } from '../../../platform/modules.ts';
import type StreamService from '../../index.ts';
import ExtendedDesktop from './extended.ts';
import Injection from './injection.ts';
import Sound from './sound.ts';

/** The parts of a share that several of the operating systems have in common. */
export default class Desktop {
  extended = new ExtendedDesktop(this);
  injection = new Injection(this);
  sound = new Sound(this);

  constructor(
    readonly stream: StreamService,
    readonly modules: NativeModules,
    readonly displays: Displays,
  ) {}

  /** Waits for a part that the share can do without. A failure is only logged, and then the result is `otherwise`. */
  attempt = <Value, Otherwise>(wanted: Promise<Value>, otherwise: Otherwise) =>
    wanted.catch((error: unknown) => {
      this.stream.logger.warn('a part of the share failed', { error });
      return otherwise;
    });

  /** Logs a failure of a step for which the share doesn't wait, such as turning the computer's sound on again. */
  wish = (wanted: Promise<unknown>) => void this.attempt(wanted, null);
}
