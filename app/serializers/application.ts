import { RESTSerializer } from '@warp-drive/legacy/serializer/rest';
import { underscore } from '@warp-drive/utilities/string';
import { isPlainRecord } from '../lib/util/isPlainRecord.ts';

/* eslint-disable @typescript-eslint/no-unsafe-call, @typescript-eslint/no-unsafe-member-access, @typescript-eslint/no-unsafe-return -- the library's serializer has no types */

/** Tells whether a record has an id. If one record in a list had none, the record store would refuse the whole list. */
const hasId = (record: unknown) => isPlainRecord(record) && Boolean(record.id);

/**
 * Reads and writes records in the backend's form. In a request, a single record stands below the name of its type, such
 * as `room_group`.
 */
export default class ApplicationSerializer extends RESTSerializer {
  #transforms = new Map<string, unknown>();

  /**
   * Remembers each transform. The library asks for one at each field of each record, and looks it up every time, which
   * is slow with many rooms.
   */
  transformFor(type: string, skipAssertion: boolean) {
    if (!this.#transforms.has(type)) this.#transforms.set(type, super.transformFor(type, skipAssertion));
    return this.#transforms.get(type);
  }

  normalizeArrayResponse(store: never, type: never, payload: Record<string, unknown>, ...rest: never[]) {
    for (const [name, list] of Object.entries(payload)) if (Array.isArray(list)) payload[name] = list.filter(hasId);
    return super.normalizeArrayResponse(store, type, payload, ...rest);
  }

  /** Gives a record without a name an empty one, because lists are sorted and searched by the name. */
  normalize(type: never, record: { name?: string | null }, key: never) {
    record.name ??= '';
    return super.normalize(type, record, key);
  }

  payloadKeyFromModelName(type: string) {
    return underscore(type);
  }
}
