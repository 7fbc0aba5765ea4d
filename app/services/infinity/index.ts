import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type StoreService from '../store/index.ts';
import PagedList, { type Page } from './paged-list.ts';

interface Query {
  perPage: number;
  [parameter: string]: unknown;
}

/** Creates lists of records that are too long to load at once. */
export default class InfinityService extends DuruService {
  @service declare store: StoreService;

  /** Creates a list, and loads its first page. */
  async model<Record>(type: string, { perPage, ...query }: Query): Promise<PagedList<Record>> {
    const list = new PagedList<Record>(async (page) => {
      const { records, meta } = await this.store.find<Record>(type, { ...query, per_page: perPage, page });
      return { items: records, meta: meta as Page<Record>['meta'] };
    }, perPage);
    await list.loadNext();
    return list;
  }
}
