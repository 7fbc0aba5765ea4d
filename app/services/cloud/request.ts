import type { Validator } from '../../lib/validation/index.ts';
import { serializeQueryParams } from '../../lib/util/serializeQueryParams.ts';

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH';

/** Keeps the backend's replies out of the browser's cache, because some of them are for one user only. */
export const PRIVATE = { cache: 'no-store' } as const satisfies RequestInit;

/** The form in which the data are sent: as JSON, or as form text in the address and, except on GET, in the body too. */
export type Kind = 'json' | 'query';

export type Data = Record<string, unknown>;

export interface ApiRequest<Reply = unknown> {
  method: Method;
  path: string;
  /** Checks the reply and returns what the client needs of it. Without this, the type of the reply is unknown. */
  reply?: Validator<Reply>;
  kind?: Kind;
  data?: Data;
  /** Is true when the data or the reply hold secrets, which the log must not show. */
  redact?: boolean;
  /** The timeout in milliseconds. In `doApiRequest`, it is 15 seconds by default. */
  timeout?: number;
  /** Is false for requests that are sent every second, because they would fill the log. */
  log?: boolean;
  /** Is true when the request has its own credentials. When the backend refuses them, the user's session goes on. */
  ownCredentials?: boolean;
  /** If this is true and the user has signed out before the answer comes, the request never settles. */
  personal?: boolean;
}

/**
 * Encodes the ids in a path such as `rooms/${id}/favourite`. An id from a link must not change where a request goes.
 */
export function path(texts: TemplateStringsArray, ...values: (string | number)[]) {
  return String.raw({ raw: texts }, ...values.map((value) => encodeURIComponent(value)));
}

const CONTENT_TYPES: Record<Kind, string> = {
  json: 'application/json',
  query: 'application/x-www-form-urlencoded',
};

/** Turns a request's data into its body, query and headers. */
export function encode(method: Method, kind?: Kind, data?: Data) {
  const headers: Record<string, string> = kind ? { 'Content-Type': CONTENT_TYPES[kind] } : {};
  const text = data && (kind === 'json' ? JSON.stringify(data) : serializeQueryParams(data));
  return {
    body: method === 'GET' ? undefined : text,
    query: kind === 'query' && text ? text : '',
    headers,
  };
}
