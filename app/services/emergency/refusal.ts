import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { tryParseJson } from '../../lib/util/tryParseJson.ts';
import { isRequestFailure } from '../cloud/index.ts';

const firstText = (list: unknown) => (Array.isArray(list) && list.length > 0 ? String(list[0]) : undefined);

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
