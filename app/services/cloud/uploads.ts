/*
 * Uploads files as multipart forms through the backend's proxy. The exported functions choose the
 * key and judge the answer, while `upload` builds the form from the presigned fields. Each of them
 * throws when the upload is refused, so callers must handle the failure.
 */
import { decodeDataUrl } from '../../lib/util/decodeDataUrl.ts';
import type CloudService from './index.ts';
import type { Presign } from './operations/content.ts';

interface Upload extends Pick<Presign, 'fields' | 'url'> {
  key: string;
  file: Blob;
  fileName?: string;
}

/** Sends a file to the backend, which passes it on to the storage. */
async function upload({ platform }: CloudService, { fields, url, key, file, fileName }: Upload, keyFirst: boolean) {
  const form = new FormData();
  // `set` replaces a value without moving it, so the key stays in front, and `fields.key` wins
  // over the caller's key. Without `keyFirst`, the caller's key is set after the fields and wins.
  if (keyFirst) form.set('key', fields.key ?? key);
  for (const [name, value] of Object.entries(fields)) if (name !== 'file') form.set(name, value);
  if (!keyFirst) form.set('key', key);
  // The file goes last, because S3 ignores form fields that come after it. That is also why the
  // loop skips a field named `file`.
  if (fileName) form.set('file', file, fileName);
  else form.set('file', file);
  // Sets no `Content-Type`, because the browser must add it with the form's boundary.
  return fetch(`${platform.backend}/services/s3-upload-proxy`, {
    method: 'POST',
    body: form,
    headers: { 'x-duru-s3-url': url, 'x-duru-s3-key': key },
  });
}

export async function uploadAnnotation(
  cloud: CloudService,
  { fields, key_prefix, url }: Presign,
  picture: string,
  fileName: string,
) {
  const { logger } = cloud;
  // Declared outside the `try` so that the log can show it. It is still undefined if decoding or
  // the connection failed.
  let status: number | undefined;
  try {
    logger.info('uploading to s3');
    const file = decodeDataUrl(picture);
    ({ status } = await upload(cloud, { fields, url, key: `${key_prefix}/${fileName}`, file, fileName }, false));
    // A field of `200` makes 200 the expected status. A missing or unreadable one gives NaN, and
    // so 201.
    const expected = parseInt(fields.success_action_status ?? '', 10) || 201;
    if (status !== expected) throw new Error('unexpected status');
    logger.info('uploaded to s3');
  } catch (error) {
    logger.warn('s3 upload failed', { error, status });
    throw error;
  }
}

export async function uploadCrashReport(cloud: CloudService, file: Blob, presign: Presign) {
  const key = `crash-reports/${presign.key_prefix}`;
  const { ok, status } = await upload(cloud, { ...presign, key, file }, true);
  if (!ok) throw new Error(`error uploading crash report to s3: status=${status}`);
  cloud.logger.info('uploaded crash report to s3', { s3key: key });
}

export async function uploadLogs(cloud: CloudService, file: Blob, presign: Presign) {
  const key = presign.key_prefix;
  const { ok, status } = await upload(cloud, { ...presign, key, file }, true);
  if (!ok) throw new Error(`error uploading client logs to s3: status=${status}`);
  cloud.logger.info('uploaded client logs to s3', { key });
}

export async function uploadDocument(cloud: CloudService, file: Blob, key: string, form: Omit<Presign, 'key_prefix'>) {
  const { ok } = await upload(cloud, { ...form, key, file }, true);
  if (!ok) throw new Error('error uploading file to s3');
  cloud.logger.info('uploaded file to s3');
}
