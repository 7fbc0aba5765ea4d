import { JSONAPICache } from '@warp-drive/json-api';
import { useLegacyStore } from '@warp-drive/legacy';

const Store = useLegacyStore({ linksMode: false, legacyRequests: true, cache: JSONAPICache });

interface Found<Record> {
  records: Record[];
  meta?: unknown;
}

/** The records that come from the backend. */
export default class StoreService extends Store {
  /** The result of the last finished query for each type. */
  #finished = new Map<string, unknown>();

  /**
   * Runs a query, and returns a copy of its result. The library's own `query` creates a list for each result, and keeps
   * all these lists up to date as long as the client runs. To avoid this, each query here reuses the list of the last
   * query for the same type.
   */
  async find<Record>(type: string, query: object): Promise<Found<Record>> {
    const finished = this.#finished.get(type);
    this.#finished.delete(type);
    const result = await this.query(type as never, query as never, { _recordArray: finished });
    this.#finished.set(type, result);
    return { records: [...result] as Record[], meta: (result as { meta?: unknown }).meta };
  }

  /** Turns plain data, such as the output of `serialize`, into records of the store. */
  restore(type: string, stored: Record<string, unknown>[]) {
    const { attributes } = this.modelFor(type as never) as unknown as { attributes: Map<string, { type?: string }> };
    const fields = [...attributes].map(([name, attribute]) => ({ name, isDate: attribute.type === 'date' }));
    const data = stored.map((plain) => {
      const values: Record<string, unknown> = {};
      for (const { isDate, name } of fields) {
        const value = plain[name];
        if (value !== undefined) values[name] = isDate && value ? new Date(value as string) : value;
      }
      return { type, id: String(plain.id), attributes: values };
    });
    return this.push({ data } as never) as unknown;
  }
}
