import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { tryParseJson } from '../../lib/util/tryParseJson.ts';
import { isRequestFailure } from '../cloud/index.ts';

/** The backend gives the reasons for a refusal as one text or as a list of texts. */
function firstText(texts: unknown) {
  const [first] = [texts].flat();
  return typeof first === 'string' ? first : undefined;
}

/** Is true when the backend has refused a request. After any other failure, it may have carried out the request. */
export const isRefusal = (failure: unknown) =>
  isRequestFailure(failure) && failure.status !== undefined && failure.status < 500;

export const isNotFound = (failure: unknown) => isRequestFailure(failure) && failure.status === 404;

/** Is true when no answer has come. The backend may still be working on the request. */
export const isSilence = (failure: unknown) => isRequestFailure(failure) && failure.status === undefined;

/** The reasons for which the backend has refused a request, in its own words. */
export function refusalOf(failure: unknown) {
  if (!isRequestFailure(failure)) return {};
  const body = tryParseJson(failure.body);
  const errors = isPlainRecord(body) && isPlainRecord(body.errors) ? body.errors : {};
  return { place: firstText(errors.room_group_id), reason: firstText(errors.base) };
}
