import { fetchWithTimeout } from '../../lib/util/fetchWithTimeout.ts';
import { readBody } from '../../lib/util/readBody.ts';
import { waitUntil } from '../../lib/util/waitUntil.ts';
import { isOffline } from '../cloud/failure.ts';
import type { Source } from './conversion.ts';
import type PlayContentService from './index.ts';

const FOLDER = 'documents/';
const POLL_EVERY_MS = 1000;
const TIMEOUT_MS = 600_000;
const ANSWER_TIMEOUT_MS = 60_000;

/** Uploads a document, unless the backend has it already. Resolves with the key under which the backend keeps it. */
async function upload({ cloud, logger }: PlayContentService, { blob, hash }: Source) {
  const slot = await cloud.getDocumentPresignedUrl(hash);
  const key = `${FOLDER}${slot.key}`;
  if (!slot.pre_signed_url) {
    logger.info('file already exists');
    return key;
  }
  await cloud.uploadDocumentToS3(blob, key, slot.pre_signed_url);
  return key;
}

async function download({ cloud }: PlayContentService, key: string) {
  const id = key.replace(FOLDER, '');
  let url: string | null = null;
  const isDone = async () => {
    // The backend goes on converting while the network is gone, so ask again later.
    const document = await cloud.getDocument(id).catch((error: unknown) => {
      if (isOffline(error)) return null;
      throw error;
    });
    if (document?.status === 'error') throw new Error('document failed to convert');
    url = document?.url ?? null;
    return document?.status === 'available';
  };
  await waitUntil(isDone, POLL_EVERY_MS, TIMEOUT_MS);
  if (!url) throw new Error('document is invalid');
  const response = await fetchWithTimeout(url, { credentials: 'omit' }, ANSWER_TIMEOUT_MS);
  if (!response.ok) throw new Error('error downloading pdf file from s3');
  return new Uint8Array(await (await readBody(response, ANSWER_TIMEOUT_MS)).arrayBuffer());
}

/** Lets the backend turn a presentation into a PDF document. */
export const convertedDocument = async (service: PlayContentService, source: Source) =>
  download(service, await upload(service, source));
