/** The reason for which a request failed. Callers read `body` for the backend's own words. */
export interface RequestFailure {
  body: string;
  error: 'response not ok' | 'timeout' | 'CORS violation';
  status?: number;
}

export function isRequestFailure(value: unknown): value is RequestFailure {
  return typeof value === 'object' && value !== null && 'error' in value && 'body' in value;
}

/** A reply with a good status that the client can't read. A proxy may have sent its own page instead of the reply. */
export class UnreadableReply extends Error {}

/**
 * The HTTP statuses below 500 that are no refusal for good: the server has too much to do, or a proxy answers 404 while
 * the backend is updated.
 */
const NOT_NOW = [404, 408, 429];

const statusOf = (error: unknown) => (isRequestFailure(error) ? error.status : undefined);

// Each failed request is exactly one of these three cases.

/** The backend will refuse the same request each time. */
export const isRefusedForGood = (error: unknown) => !isUnanswered(error) && !mayBeAcceptedLater(error);

/** A server has answered, but the backend may accept the same request later. */
export function mayBeAcceptedLater(error: unknown) {
  const status = statusOf(error);
  return error instanceof UnreadableReply || (status !== undefined && (status >= 500 || NOT_NOW.includes(status)));
}

/** No answer has come, or the browser hides it. The backend may still be working on the request. */
export const isUnanswered = (error: unknown) => !(error instanceof UnreadableReply) && statusOf(error) === undefined;

// Some callers need to know more about an answer.

/** The statuses with which a proxy says that it gets no answer from the backend. */
const NO_BACKEND = [502, 503, 504];

/** The backend has given no answer. Whoever reads this can only wait. */
export const isOffline = (failure: unknown) =>
  isRequestFailure(failure) && (failure.status === undefined || NO_BACKEND.includes(failure.status));

/** The backend refuses the credentials, and not the request itself. */
export const isUnauthorized = (error: unknown) => statusOf(error) === 401;

export const isNotFound = (error: unknown) => statusOf(error) === 404;
