import ApplicationSerializer from './application.ts';

type Ids = (string | number)[] | null | undefined;

/**
 * Some backends send ids as numbers. The record store turns a record's own id into a text, but not the ids in a list.
 */
export default class RoomGroupSerializer extends ApplicationSerializer {
  normalize(type: never, group: { ancestor_ids?: Ids; descendant_ids?: Ids; name?: string | null }, key: never) {
    const { ancestor_ids, descendant_ids } = group;
    const texts = { ancestor_ids: ancestor_ids?.map(String), descendant_ids: descendant_ids?.map(String) };
    // eslint-disable-next-line @typescript-eslint/no-unsafe-return -- untyped there
    return super.normalize(type, { ...group, ...texts }, key);
  }
}
