import config from '../../config/index.ts';
import Logger from '../../lib/logger/index.ts';
import type CurrentUserService from './index.ts';

/** The ending of the files that the desktop application writes into its folder of logs when it crashes. */
const RECORD = /\.dmp$/;

/**
 * Sends the records of crashes to the backend, and deletes them. After an update of the application, the old records
 * are only deleted.
 */
export async function reportCrashes({ cloud, logger, platform, storage }: CurrentUserService) {
  const { logs, packaged } = platform.host;
  if (!logs || !packaged) return;
  await platform.systemInfo;
  const { appVersion } = config;
  const lastAppVersion = storage.read('last_app_version') ?? null;
  await storage.write('last_app_version', appVersion);
  Logger.addContext('lastAppVersion', lastAppVersion);
  Logger.addContext('lastRecordedOsShutdownTime', storage.read('last_os_shutdown_time') ?? null);
  const context = { ...Logger.getContext() };
  try {
    for (const { name } of await logs.list()) {
      if (!RECORD.test(name)) continue;
      if (lastAppVersion === appVersion) {
        await logs
          .read(name)
          .then((record) => cloud.uploadCrashReportToS3(record, context, name))
          .catch((error: unknown) => logger.warn('uploading crash report failed', { error, name }));
      }
      await logs
        .remove(name)
        .catch((error: unknown) => logger.warn('deleting old crash report failed', { error, name }));
    }
  } catch (error) {
    logger.warn('enumerating crash reports failed', { error });
  }
}
