import type { Validator } from '../../lib/validation/index.ts';
import { serializeQueryParams } from '../../lib/util/serializeQueryParams.ts';

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH';

/**
 * Keeps replies out of the browser's cache: they are for one user only. With the cache, a request that hangs would also
 * hold up the same request of the next user.
 */
export const PRIVATE = { cache: 'no-store' } as const satisfies RequestInit;

/** How the data travel: as JSON, or as form text in the address and, except on GET, in the body too. */
export type Kind = 'json' | 'query';

export type Data = Record<string, unknown>;

export interface ApiRequest<Reply = unknown> {
  method: Method;
  path: string;
  /** What the client needs of the reply. Without it, the reply is unknown. */
  reply?: Validator<Reply>;
  kind?: Kind;
  data?: Data;
  /** The data and the reply hold secrets that no log may show. */
  redact?: boolean;
  /** In ms; 15 seconds unless given. */
  timeout?: number;
  /** False for requests that are sent every second. */
  log?: boolean;
  /** The request has its own credentials. When they are refused, the session goes on. */
  ownCredentials?: boolean;
  /** It changes what its user sees. Once somebody else is signed in, its answer never comes, be it a yes or a no. */
  personal?: boolean;
}

/** Why a call failed. A plain record: callers read the body for the backend's own words. */
export interface RequestFailure {
  body: string;
  error: 'response not ok' | 'timeout' | 'CORS violation';
  status?: number;
}

export function isRequestFailure(value: unknown): value is RequestFailure {
  return typeof value === 'object' && value !== null && 'error' in value && 'body' in value;
}

/** What the backend says while it is being updated, and when too many ask at once, as when lessons begin. */
const ASK_LATER = [404, 408, 429];

/** Whether the backend is there and may accept the same request later. False when nobody has answered. */
export const answersLater = (error: unknown) =>
  isRequestFailure(error) && error.status !== undefined && (error.status >= 500 || ASK_LATER.includes(error.status));

/** `rooms/${id}/favourite`: ids come from links and typed text, and mustn't change where a request goes. */
export function path(texts: TemplateStringsArray, ...values: (string | number)[]) {
  return String.raw({ raw: texts }, ...values.map((value) => encodeURIComponent(value)));
}

const CONTENT_TYPES: Record<Kind, string> = {
  json: 'application/json',
  query: 'application/x-www-form-urlencoded',
};

/** What the data look like on the wire. */
export function encode(method: Method, kind?: Kind, data?: Data) {
  const headers: Record<string, string> = kind ? { 'Content-Type': CONTENT_TYPES[kind] } : {};
  const text = data && (kind === 'json' ? JSON.stringify(data) : serializeQueryParams(data));
  return {
    body: method === 'GET' ? undefined : text,
    query: kind === 'query' && text ? text : '',
    headers,
  };
}
