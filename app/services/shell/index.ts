import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type PlatformService from '../platform/index.ts';

/** Brings the application's window to the front. A browser page can't. */
export default class ShellService extends DuruService {
  @service declare platform: PlatformService;

  show() {
    this.platform.show();
  }
}
