import DuruService from '../../lib/bases/duru-service.ts';

/** Keeps the logs on the disk and sends them in. Only the desktop shell has one. */
export default class LogBackupService extends DuruService {
  backupAndRotateLogs(_doRotate: boolean) {
    return Promise.resolve();
  }
}
