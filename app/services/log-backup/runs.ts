import Logger, { type LogRecord } from '../../lib/logger/index.ts';
import type LogBackupService from './index.ts';

/** The folder with the log files. All names are those of files in this folder. */
export interface LogFolder {
  /** Resolves with the text with which the names of all log files from this run of the application begin. */
  run: () => Promise<string>;
  list: () => Promise<{ name: string; size: number }[]>;
  /** Adds the text to the end of the file, and creates the file when it is missing. */
  append: (name: string, text: string) => Promise<void>;
  read: (name: string) => Promise<Blob>;
  /** Resolves when the whole archive is on the disk. After a failure, no archive is left. */
  pack: (archive: string, names: string[]) => Promise<void>;
  remove: (name: string) => Promise<void>;
}

interface Run {
  doRotate: boolean;
  first?: boolean;
  userRequested?: boolean;
}

const BACKUP_EVERY_MS = 7_200_000;
const ROTATE_EVERY_MS = 86_400_000;
const OLDEST_MS = 604_800_000;
/** The largest size of all archives together. Above it, the client deletes the oldest ones. */
const LARGEST_BYTES = 50_000_000;
const NOBODY = '00000000-0000-0000-0000-000000000000';
const ARCHIVE = '.tar.gz';

const descending = (names: string[]) => names.sort().reverse();

function lineOf(record: LogRecord) {
  try {
    return `${JSON.stringify(record)}\n`;
  } catch (error) {
    const { data, ...rest } = record;
    return `${JSON.stringify({ ...rest, data: { error, original_data: String(data) } })}\n`;
  }
}

/**
 * Writes the logs into numbered files. From time to time, these files are packed into an archive, which is uploaded if
 * the backend wants it.
 */
export default class LogRuns {
  logFileNumber = 0;
  /** The name of the file that the logs are written to. Null until the first file has begun. */
  logFileName: string | null = null;
  logBackupTimeout?: ReturnType<typeof setTimeout>;
  logRotateTimeout?: ReturnType<typeof setTimeout>;
  #last: Promise<void> = Promise.resolve();

  constructor(
    private readonly service: LogBackupService,
    private readonly folder: LogFolder,
    readonly logUniqueId: string,
  ) {}

  static async start(service: LogBackupService, folder: LogFolder) {
    const runs = new LogRuns(service, folder, await folder.run());
    // From now on the logs are written to the disk, so keep every record in memory until it is written.
    Logger.mostLogs = Infinity;
    return runs;
  }

  stop() {
    clearTimeout(this.logBackupTimeout);
    clearTimeout(this.logRotateTimeout);
  }

  backupAndRotateLogs(run: Run) {
    this.#last = this.#last
      .then(() => this.backupAndRotate(run))
      .catch((error: unknown) => this.logger.error('backing up logs failed', { error }));
    return this.#last;
  }

  private get logger() {
    return this.service.logger;
  }

  private async backupAndRotate({ doRotate, first = false, userRequested = false }: Run) {
    clearTimeout(this.logBackupTimeout);
    this.logBackupTimeout = setTimeout(() => void this.backupAndRotateLogs({ doRotate: false }), BACKUP_EVERY_MS);
    await this.backupLogs();
    if (!doRotate) return;
    clearTimeout(this.logRotateTimeout);
    this.logRotateTimeout = setTimeout(() => void this.backupAndRotateLogs({ doRotate: true }), ROTATE_EVERY_MS);
    await this.rotateLogFile(first, userRequested);
  }

  private async backupLogs() {
    if (this.logFileName === null) return;
    const { recent } = Logger.logBackup();
    // If the write fails, the file lacks these records. A log that the user sends can still contain them.
    await this.folder.append(this.logFileName, recent.map(lineOf).join('')).catch(() => {});
    this.logger.info('finished backing up logs', { numSaved: recent.length });
  }

  private async rotateLogFile(first: boolean, userRequested: boolean) {
    this.logFileName = `${this.logUniqueId}_${String(this.logFileNumber).padStart(6, '0')}.render`;
    this.logFileNumber += 1;

    const { context, logFiles } = await this.listLogDir();
    const { userId } = this.service.currentUser;
    if (logFiles.length > 0 && (userId || !first)) {
      const owner = context?.split('.')[0] || userId || NOBODY;
      await this.archive(`${Date.now()}_${owner}${ARCHIVE}`, logFiles, context);
    }
    await this.uploadLogs(userRequested);
    if (userId) await this.saveContext(`${userId}.context`, context);
    await this.prune();
  }

  private async archive(name: string, logFiles: string[], context: string | undefined) {
    const toBeArchived = context ? [...logFiles, context] : logFiles;
    try {
      await this.folder.pack(name, toBeArchived);
    } catch (error) {
      this.logger.error('archiving log files failed', { error, toBeArchived });
      return;
    }
    for (const file of logFiles) {
      await this.folder
        .remove(file)
        .catch((error: unknown) => this.logger.error('deleting archived log file failed', { error, file }));
    }
  }

  private async saveContext(name: string, old: string | undefined) {
    try {
      if (old) await this.folder.remove(old);
      await this.folder.append(name, JSON.stringify(Logger.getContext()));
    } catch (error) {
      this.logger.error('saving context to disk failed', { error });
    }
  }

  private async listLogDir() {
    let files: { name: string; size: number }[] = [];
    try {
      files = await this.folder.list();
    } catch (error) {
      this.logger.error('failed to enumerate log archives', { error });
    }
    const names = files.map(({ name }) => name);
    const logFiles = descending(names.filter((name) => /\.(render|main)$/.test(name)));
    // Don't pack this file, because the program around the client's page is still writing to it.
    const open = logFiles.find((name) => name.startsWith(this.logUniqueId) && name.endsWith('.main'));
    return {
      archives: files.filter(({ name }) => name.endsWith(ARCHIVE)),
      context: names.find((name) => name.endsWith('.context')),
      logFiles: logFiles.filter((name) => name !== open),
    };
  }

  private async uploadLogs(requested: boolean) {
    const { cloud, platform } = this.service;
    if (!platform.host.packaged) return;
    for (const { name: filename } of (await this.listLogDir()).archives) {
      const prefix = /^\d+_([\da-f-]+)\.tar\.gz$/.exec(filename)?.[1] ?? NOBODY;
      const wish = { prefix, extension: 'tar.gz', requested, platform: platform.platform };
      const form = await cloud
        .getLogsPresignedUrl(wish)
        .catch((error: unknown) => this.logger.warn('the backend gave no address to upload logs to', { error }));
      if (!form) {
        this.logger.info('not automatically uploading client logs because backend says no');
        return;
      }
      try {
        const bytes = await this.folder.read(filename);
        await cloud.uploadLogsToS3(new Blob([bytes], { type: 'application/octet-stream' }), form);
        await this.folder.remove(filename);
      } catch (error) {
        this.logger.warn('uploading log archive failed', { error, filename });
      }
    }
  }

  /** Deletes archives that are too old, and the oldest ones when all together are too large. */
  private async prune() {
    const { archives } = await this.listLogDir();
    let sum = 0;
    for (const { name: filename, size } of archives.sort((a, b) => (a.name < b.name ? 1 : -1))) {
      sum += size;
      const age = Date.now() - Number(/^(\d+)_/.exec(filename)?.[1] ?? Infinity);
      if (age >= 0 && age <= OLDEST_MS && sum <= LARGEST_BYTES) continue;
      this.logger.info('deleting log file', { filename });
      await this.folder
        .remove(filename)
        .catch((error: unknown) =>
          this.logger.warn('assessing log file to see if we should delete it failed', { error, filename }),
        );
    }
  }
}
