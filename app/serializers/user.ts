import { service } from '@ember/service';
import type IntlService from '../services/intl/index.ts';
import ApplicationSerializer from './application.ts';

/** When somebody registers, this also tells the backend the language of the client. */
export default class UserSerializer extends ApplicationSerializer {
  @service declare intl: IntlService;

  serializeIntoHash(hash: Record<string, unknown>, ...rest: unknown[]) {
    // eslint-disable-next-line @typescript-eslint/no-unsafe-call -- the library leaves it out of its types
    super.serializeIntoHash(hash, ...rest);
    hash.locale = this.intl.primaryLocale;
  }
}
