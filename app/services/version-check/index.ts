import DuruService from '../../lib/bases/duru-service.ts';

/** Whether this version may still be used. A page that is fetched anew each time is always the latest. */
export default class VersionCheckService extends DuruService {
  check() {
    return Promise.resolve();
  }
}
