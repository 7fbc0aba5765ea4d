import { associateDestroyableChild } from '@ember/destroyable';
import { task, timeout } from 'ember-concurrency';
import config from '../../config/index.ts';
import type UpdateService from './index.ts';

/**
 * The first try follows some minutes after the start, because many computers are shut down every day. It is at random, so
 * that a school's computers don't all download at once in the morning.
 */
const FIRST_MS = { shortest: 300_000, longest: 1_800_000 };
const DOWNLOAD_EVERY_MS = 86_400_000;
const LOOK_EVERY_MS = 3_600_000;

/** Controls the updating program of the desktop application, which downloads and installs updates. */
export default class Updater {
  constructor(private readonly update: UpdateService) {
    associateDestroyableChild(update, this);
  }

  private get address() {
    const { platform, session } = this.update;
    const query = new URLSearchParams({ organisation_id: String(session.read('organisation')?.id ?? '') });
    return `${platform.backend}/${config.apiNamespace}/versions/advanced_installer_configuration?${query}`;
  }

  async begin() {
    void this.follow.perform();
    await this.order(['/set', 'loglevel', 'Error|Debug'], 'set log level success', 'failed to set log level');
  }

  async install() {
    const args = ['/silentall', '-reducedgui', '-url', this.address];
    await this.order(args, 'update installation started', 'failed to install update');
  }

  async simulate() {
    if (await this.download('&mode=test')) void this.follow.perform(true);
  }

  /**
   * Tries soon, and then once a day, to download an update, until this works. Then looks every hour whether the update
   * can be installed. When a tester has downloaded an update by `simulate`, a new call with `isDownloaded` replaces the
   * running one.
   */
  private follow = task({ restartable: true }, async (isDownloaded = false) => {
    const { shortest, longest } = FIRST_MS;
    let pause = shortest + Math.random() * (longest - shortest);
    while (!isDownloaded) {
      await timeout(pause);
      isDownloaded = await this.download();
      pause = DOWNLOAD_EVERY_MS;
    }
    do await timeout(LOOK_EVERY_MS);
    while (!(await this.isReady()));
    this.update.updateAvailable = true;
  });

  private download(mode = '') {
    const level = this.update.session.read('organisation')?.auto_update_level === 'recommended' ? 'critical' : 'all';
    const args = [`/silent${level}`, '-justdownload', '-nofreqcheck', '-nogui', '-url', this.address + mode];
    return this.order(args, 'download started', 'update not available to download');
  }

  private isReady() {
    const args = ['/justcheck', '-installready', '-url', this.address];
    return this.order(args, 'update ready to be installed', 'update not ready to be installed');
  }

  private async order(args: string[], success: string, failure: string) {
    const { logger, platform } = this.update;
    try {
      await platform.host.programs?.run('updater', args);
      logger.info(success);
      return true;
    } catch (error) {
      logger.info(failure, { error });
      return false;
    }
  }
}
