import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { tryParseJson } from '../../lib/util/tryParseJson.ts';
import { isRequestFailure } from '../cloud/index.ts';

/** The backend sends one text or a list of them. */
function firstText(texts: unknown) {
  const [first] = [texts].flat();
  return typeof first === 'string' ? first : undefined;
}

/** The backend has answered, and will not do it. After any other failure it may have done it all the same. */
export const isRefusal = (failure: unknown) =>
  isRequestFailure(failure) && failure.status !== undefined && failure.status < 500;

export const isNotFound = (failure: unknown) => isRequestFailure(failure) && failure.status === 404;

/** The answer didn't come at all, so the backend may still be working on it. */
export const isSilence = (failure: unknown) => isRequestFailure(failure) && failure.status === undefined;

/** Why the backend didn't raise an emergency, in its own words. */
export function refusalOf(failure: unknown) {
  if (!isRequestFailure(failure)) return {};
  const body = tryParseJson(failure.body);
  const errors = isPlainRecord(body) && isPlainRecord(body.errors) ? body.errors : {};
  return { place: firstText(errors.room_group_id), reason: firstText(errors.base) };
}
