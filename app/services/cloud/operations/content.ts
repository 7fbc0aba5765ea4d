import config from '../../../config/index.ts';
import {
  defaultP,
  ifMissingP,
  fieldsP,
  nullableP,
  objectP,
  orP,
  recordP,
  stringP,
  strLiteralP,
  textP,
  type Validated,
  yesP,
} from '../../../lib/validation/index.ts';
import { tolerantListP, tolerantMapP } from '../../../lib/validation/tolerant.ts';
import { path, type Data } from '../request.ts';
import type { Row } from './index.ts';

const nameP = defaultP('', stringP);

const uploadFields = { fields: recordP(textP), url: stringP };
/** A form with which the client may upload a file to the backend's storage. */
const presignP = objectP({ ...uploadFields, key_prefix: stringP });
export type Presign = Validated<typeof presignP>;

/** The Google or Microsoft account that the user has linked, if any. */
const linkedAccountP = objectP({
  email: defaultP(null, stringP),
  /** Is true when the user has granted Duru all rights that the client needs now. */
  has_scopes: yesP,
  has_signage: yesP,
  has_video_playlist_items: yesP,
});
export type LinkedAccount = Validated<typeof linkedAccountP>;

const driveFields = {
  id: textP,
  name: nameP,
  mime: defaultP(null, stringP),
  thumbnail_url: defaultP(null, stringP),
};
/** A file or folder of the cloud drive. Only a file needs the address from which it is downloaded. */
const driveItemP = orP(
  objectP({ ...driveFields, type: strLiteralP('folder'), url: defaultP('', stringP) }),
  objectP({ ...driveFields, type: stringP, url: stringP }),
);
export type CloudItem = Validated<typeof driveItemP>;

const sectionP = objectP({ name: nameP, pages: defaultP({}, tolerantMapP(objectP({ name: nameP }))) });
const notebookP = objectP({ name: nameP, sections: defaultP({}, tolerantMapP(sectionP)) });
/** The user's notebooks, by their ids. Each notebook contains its sections, and each section its pages, also by ids. */
const notebooksP = tolerantMapP(notebookP);
export type Notebooks = Validated<typeof notebooksP>;

export interface DriveQuery {
  page_size: number;
  folder_id?: string;
  page_token?: string;
  search: string;
  sort: string;
  sort_direction: 'ascending' | 'descending';
}

type MicrosoftService = 'onedrive' | 'onenote';

/**
 * Requests about documents, playlists, lesson tasks, logs, crashes, surveys, and the user's accounts at other services.
 */
export const content = {
  getDocumentPresignedUrl: (_cloud, file_hash: string) => ({
    method: 'POST',
    path: 'documents',
    kind: 'query',
    data: { file_hash },
    // `pre_signed_url`, the form for the upload, is null when the backend has the document already.
    reply: objectP({ key: textP, pre_signed_url: ifMissingP(null, nullableP(objectP(uploadFields))) }),
    redact: true, // whoever reads the signed form in the log could upload with it
  }),
  getDocument: (_cloud, id: string) => ({
    method: 'GET',
    path: path`documents/${id}`,
    kind: 'query',
    data: {},
    reply: objectP({ status: stringP, url: defaultP(null, stringP) }),
    log: false, // sent every second, which would fill the log
  }),
  getCrashReportPresignedUrl: (_cloud, context: Data, filename: string) => ({
    method: 'POST',
    path: 'crash_reports',
    kind: 'query',
    data: { context, filename },
    reply: presignP,
  }),
  /** Asks the backend where to upload a log file. Resolves with null if the backend names no place. */
  getLogsPresignedUrl: (cloud, file: { prefix: string; extension: string; requested: boolean; platform: string }) => ({
    method: 'POST',
    path: `${cloud.userController}/logs`,
    kind: 'query',
    data: file,
    reply: defaultP(null, presignP),
  }),
  savePlaylist: (_cloud, name: string, video_playlist_items: Data[]) => ({
    method: 'POST',
    path: 'video_playlists',
    kind: 'json',
    data: { video_playlist: { name, video_playlist_items } },
    reply: objectP({ video_playlist: fieldsP({ id: textP }) }),
    personal: true,
  }),
  markTaskViewed: (_cloud, srl_lesson_task_id: string) => ({
    method: 'POST',
    path: 'srl_lesson_task_views',
    kind: 'json',
    data: { srl_lesson_task_view: { srl_lesson_task_id } },
  }),
  getGoogleInfo: (_cloud, scopes: string[]) => ({
    method: 'GET',
    path: 'users/google/integration/info',
    kind: 'query',
    data: { scopes },
    reply: linkedAccountP,
  }),
  getGooglePresignedUrl: () => ({
    method: 'GET',
    path: 'users/google/integration/presigned_url',
    kind: 'query',
    data: {},
    reply: presignP,
    redact: true,
  }),
  getGoogleDriveItems: (_cloud, query: DriveQuery) => ({
    method: 'GET',
    path: 'users/google/integration/drive_items',
    kind: 'query',
    data: { ...query },
    reply: objectP({
      access_token: stringP,
      files: ifMissingP([], tolerantListP(driveItemP)),
      next_page_token: defaultP(null, textP),
    }),
    redact: true, // keeps the token for the user's drive out of the log
  }),
  linkGoogle: (_cloud, code: string) => ({
    method: 'POST',
    path: 'users/google/integration/link',
    kind: 'json',
    data: { code },
    redact: true,
  }),
  unlinkGoogle: () => ({
    method: 'POST',
    path: 'users/google/integration/unlink',
    kind: 'json',
    data: {},
  }),
  getMicrosoftInfo: (_cloud, service: MicrosoftService) => ({
    method: 'GET',
    path: 'users/microsoft/integration/info',
    kind: 'query',
    data: { service },
    reply: linkedAccountP,
  }),
  getMicrosoftPresignedUrl: (_cloud, service: MicrosoftService, metadata?: Record<string, string>) => ({
    method: 'GET',
    path: 'users/microsoft/integration/presigned_url',
    kind: 'query',
    data: { metadata, service },
    reply: presignP,
    redact: true,
  }),
  getMicrosoftOneNoteNotebooks: () => ({
    method: 'GET',
    path: 'users/microsoft/integration/onenote_notebooks',
    kind: 'query',
    data: {},
    reply: objectP({ notebooks: notebooksP }),
    timeout: 30_000,
  }),
  linkMicrosoft: (_cloud, service: MicrosoftService, code: string) => ({
    method: 'POST',
    path: 'users/microsoft/integration/link',
    kind: 'json',
    data: { code, service },
    redact: true,
  }),
  unlinkMicrosoft: () => ({
    method: 'POST',
    path: 'users/microsoft/integration/unlink',
    kind: 'json',
    data: {},
  }),
  /** Resolves with null when this user gets no survey. */
  getAsknicelySurveyUrl: ({ platform }) => ({
    method: 'GET',
    path: 'asknicely/inappsurvey',
    kind: 'query',
    data: { platform: platform.iosType || platform.platform, version: config.appVersion },
    reply: defaultP(null, objectP({ url: stringP })),
  }),
} satisfies Record<string, Row>;
