import DuruService from '../../lib/bases/duru-service.ts';
import type { UserData } from '../session/data.ts';

/** Takes a user to the version of the client to which they are pinned. Nobody is yet. */
export default class VersionRedirectService extends DuruService {
  redirectIfNeeded() {}

  setDesiredVersionFromUser(_user: UserData) {}

  applyFromUser(_user: UserData) {}
}
