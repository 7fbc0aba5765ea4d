import DuruService from '../../lib/bases/duru-service.ts';

/** Writes the logs to the disk. Only the desktop shell can. */
export default class LogBackupService extends DuruService {
  backupAndRotateLogs(_doRotate: boolean, _first = false, _userRequested = false) {
    return Promise.resolve();
  }
}
