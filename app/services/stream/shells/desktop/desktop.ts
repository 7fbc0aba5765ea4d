import type { Displays } from '../../../platform/host/index.ts';
import type { NativeModules } from '../../../platform/modules.ts';
import type StreamService from '../../index.ts';
import ExtendedDesktop from './extended.ts';
import Injection from './injection.ts';
import Sound from './sound.ts';

/** What a share needs of the computer, whatever its system. */
export default class Desktop {
  extended = new ExtendedDesktop(this);
  injection = new Injection(this);
  sound = new Sound(this);

  constructor(
    readonly stream: StreamService,
    readonly modules: NativeModules,
    readonly displays: Displays,
  ) {}

  /** For what a share can do without: a failure is only logged, and gives `otherwise`. */
  attempt = <Value, Otherwise>(wanted: Promise<Value>, otherwise: Otherwise) =>
    wanted.catch((error: unknown) => {
      this.stream.logger.warn('a part of the share failed', { error });
      return otherwise;
    });

  /** For calls whose end nobody waits for. */
  wish = (wanted: Promise<unknown>) => void this.attempt(wanted, null);
}
