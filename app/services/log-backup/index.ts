import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type CloudService from '../cloud/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type PlatformService from '../platform/index.ts';
import type LogRuns from './runs.ts';

/** Writes the logs to the disk, packs them and uploads them. Only the desktop application has a folder for logs. */
export default class LogBackupService extends DuruService {
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;

  #runs?: Promise<LogRuns>;

  /**
   * Writes the newest logs to the disk. With `doRotate`, this also begins a new file, and packs and uploads the old
   * ones. Calls run one after the other.
   */
  async backupAndRotateLogs(doRotate: boolean, first = false, userRequested = false) {
    const { logs } = this.platform.host;
    if (!logs) return;
    const isStart = !this.#runs;
    this.#runs ??= import('./runs.ts').then(({ default: LogRuns }) => LogRuns.start(this, logs));
    const runs = await this.#runs;
    // The first call always begins a log file, even without `doRotate`. Otherwise there is no file to write the logs
    // to.
    if (isStart && !doRotate) void runs.backupAndRotateLogs({ doRotate: true, first: true });
    await runs.backupAndRotateLogs({ doRotate, first, userRequested });
  }

  willDestroy() {
    super.willDestroy();
    void this.#runs?.then((runs) => runs.stop());
  }
}
