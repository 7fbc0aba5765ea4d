import { service } from '@ember/service';
import type PlatformService from '../services/platform/index.ts';
import ErrorRoute from './error.ts';

/** The same when the client couldn't even start; the frame with its notices isn't there yet. */
export default class ApplicationError extends ErrorRoute {
  @service declare platform: PlatformService;

  setupController() {
    super.setupController();
    this.platform.hidePhoneSplash();
    document.body.classList.remove('loading');
  }
}
