import type { LogDump, LogRecord } from '../../../../lib/logger/index.ts';

function withPlainData(record: LogRecord): LogRecord | (Omit<LogRecord, 'data'> & { data: { error: unknown } }) {
  try {
    JSON.stringify(record);
    return record;
  } catch (error) {
    const { level, message, timestamp } = record;
    return { level, message, timestamp, data: { error } };
  }
}

/** Replaces the data of log records that can't be written as JSON. With such data, the client couldn't send the log. */
export const sendable = ({ context, recent }: LogDump) => ({ context, recent: recent.map(withPlainData) });
