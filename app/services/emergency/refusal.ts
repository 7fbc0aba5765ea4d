import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { tryParseJson } from '../../lib/util/tryParseJson.ts';
import { isRequestFailure } from '../cloud/failure.ts';

/** The backend gives the reasons for a refusal as one text or as a list of texts. */
function firstText(texts: unknown) {
  const [first] = [texts].flat();
  return typeof first === 'string' ? first : undefined;
}

/** The reasons for which the backend has refused a request, in its own words. */
export function refusalOf(failure: unknown) {
  if (!isRequestFailure(failure)) return {};
  const body = tryParseJson(failure.body);
  const errors = isPlainRecord(body) && isPlainRecord(body.errors) ? body.errors : {};
  return { place: firstText(errors.room_group_id), reason: firstText(errors.base) };
}
