import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { tryParseJson } from '../../lib/util/tryParseJson.ts';
import { isRequestFailure } from '../cloud/index.ts';

/** Of a list, or the text itself. */
function firstText(texts: unknown) {
  const [first] = [texts].flat();
  return typeof first === 'string' ? first : undefined;
}

/** Why the backend didn't raise an emergency, in its own words. */
export function refusalOf(failure: unknown) {
  if (!isRequestFailure(failure)) return {};
  const body = tryParseJson(failure.body);
  const errors = isPlainRecord(body) && isPlainRecord(body.errors) ? body.errors : {};
  return {
    isOffline: failure.error === 'timeout',
    place: firstText(errors.room_group_id),
    reason: firstText(errors.base),
  };
}
