import DuruService from '../../lib/bases/duru-service.ts';
import type { UserData } from '../session/data.ts';

/** Opens the version of the client that the backend has chosen for a user. Not built yet: everybody gets this one. */
export default class VersionRedirectService extends DuruService {
  redirectIfNeeded() {}

  setDesiredVersionFromUser(_user: UserData) {}

  applyFromUser(_user: UserData) {}
}
