import config from '../../../config/index.ts';
import type { CloudItem } from '../../play-content/index.ts';
import type CloudClient from '../client.ts';
import { path, type ApiRequest, type Data } from '../request.ts';

/** A form with which the backend lets a client put one file into its storage. */
export interface Presign {
  fields: Record<string, string>;
  key_prefix: string;
  url: string;
}

interface DriveQuery {
  page_size: number;
  folder_id?: string;
  page_token?: string;
  search: string;
  sort: string;
  sort_direction: 'ascending' | 'descending';
}

type MicrosoftService = 'onedrive' | 'onenote';

/** Documents, logs, and what people keep elsewhere. */
export const content = {
  getDocumentPresignedUrl: (
    _cloud: CloudClient,
    file_hash: string,
  ): ApiRequest<{ key: string; pre_signed_url: Omit<Presign, 'key_prefix'> | null }> => ({
    method: 'POST',
    path: 'documents',
    kind: 'query',
    data: { file_hash },
    redact: true, // whoever reads the signed form can upload with it
  }),
  getDocument: (_cloud: CloudClient, id: string): ApiRequest<{ status?: string; url?: string }> => ({
    method: 'GET',
    path: path`documents/${id}`,
    kind: 'query',
    data: {},
    log: false, // asked every second
  }),
  getCrashReportPresignedUrl: (
    _cloud: CloudClient,
    context: Data,
    filename: string,
  ): ApiRequest<Presign | undefined> => ({
    method: 'POST',
    path: 'crash_reports',
    kind: 'query',
    data: { context, filename },
  }),
  getLogsPresignedUrl: (
    cloud: CloudClient,
    file: { prefix: string; extension: string; requested: boolean; platform: string },
  ): ApiRequest<Presign | undefined> => ({
    method: 'POST',
    path: `${cloud.userController}/logs`,
    kind: 'query',
    data: file,
  }),
  savePlaylist: (
    _cloud: CloudClient,
    name: string,
    video_playlist_items: Data[],
  ): ApiRequest<{ video_playlist: Data }> => ({
    method: 'POST',
    path: 'video_playlists',
    kind: 'json',
    data: { video_playlist: { name, video_playlist_items } },
    personal: true,
  }),
  markTaskViewed: (_cloud: CloudClient, srl_lesson_task_id: string): ApiRequest => ({
    method: 'POST',
    path: 'srl_lesson_task_views',
    kind: 'json',
    data: { srl_lesson_task_view: { srl_lesson_task_id } },
  }),
  getGoogleInfo: (
    _cloud: CloudClient,
    scopes: string[],
  ): ApiRequest<{
    email: string | null;
    has_scopes: boolean;
    has_signage: boolean;
    has_video_playlist_items: boolean;
  }> => ({
    method: 'GET',
    path: 'users/google/integration/info',
    kind: 'query',
    data: { scopes },
  }),
  getGooglePresignedUrl: (): ApiRequest<Presign> => ({
    method: 'GET',
    path: 'users/google/integration/presigned_url',
    kind: 'query',
    data: {},
    redact: true,
  }),
  getGoogleDriveItems: (
    _cloud: CloudClient,
    query: DriveQuery,
  ): ApiRequest<{ access_token: string; files?: CloudItem[] | null; next_page_token?: string | null }> => ({
    method: 'GET',
    path: 'users/google/integration/drive_items',
    kind: 'query',
    data: { ...query },
    redact: true, // the token opens the whole drive
  }),
  linkGoogle: (_cloud: CloudClient, code: string): ApiRequest => ({
    method: 'POST',
    path: 'users/google/integration/link',
    kind: 'json',
    data: { code },
    redact: true,
  }),
  unlinkGoogle: (): ApiRequest => ({
    method: 'POST',
    path: 'users/google/integration/unlink',
    kind: 'json',
    data: {},
  }),
  getMicrosoftInfo: (
    _cloud: CloudClient,
    service: MicrosoftService,
  ): ApiRequest<{ email: string | null; has_scopes: boolean; has_signage: boolean }> => ({
    method: 'GET',
    path: 'users/microsoft/integration/info',
    kind: 'query',
    data: { service },
  }),
  getMicrosoftPresignedUrl: (
    _cloud: CloudClient,
    service: MicrosoftService,
    metadata?: Record<string, string>,
  ): ApiRequest<Presign> => ({
    method: 'GET',
    path: 'users/microsoft/integration/presigned_url',
    kind: 'query',
    data: { metadata, service },
    redact: true,
  }),
  getMicrosoftOneNoteNotebooks: (): ApiRequest<{ notebooks: Data }> => ({
    method: 'GET',
    path: 'users/microsoft/integration/onenote_notebooks',
    kind: 'query',
    data: {},
    timeout: 30_000,
  }),
  linkMicrosoft: (_cloud: CloudClient, service: MicrosoftService, code: string): ApiRequest => ({
    method: 'POST',
    path: 'users/microsoft/integration/link',
    kind: 'json',
    data: { code, service },
    redact: true,
  }),
  unlinkMicrosoft: (): ApiRequest => ({
    method: 'POST',
    path: 'users/microsoft/integration/unlink',
    kind: 'json',
    data: {},
  }),
  getAsknicelySurveyUrl: ({ platform }: CloudClient): ApiRequest<{ url: string } | undefined> => ({
    method: 'GET',
    path: 'asknicely/inappsurvey',
    kind: 'query',
    data: { platform: platform.iosType || platform.platform, version: config.appVersion },
  }),
};
