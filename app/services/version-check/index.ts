import DuruService from '../../lib/bases/duru-service.ts';

/** Checks whether this version may still be used. In a browser it is always the newest. */
export default class VersionCheckService extends DuruService {
  check() {
    return Promise.resolve();
  }
}
