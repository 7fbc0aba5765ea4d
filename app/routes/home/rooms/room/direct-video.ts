import { service } from '@ember/service';
import type { DirectVideoModel } from '../../../../components/content/route-direct-video/index.gts';
import { AuthenticatedRoute } from '../../../../lib/bases/duru-route.ts';
import Logger from '../../../../lib/logger/index.ts';
import type WellnessItem from '../../../../models/wellness-item.ts';
import type StoreService from '../../../../services/store/index.ts';

const FIRST_PAGE = { per_page: 10, page: 1, type: 'headspace' };

export default class DirectVideo extends AuthenticatedRoute<Promise<DirectVideoModel>> {
  @service declare store: StoreService;

  logger = Logger.create(this);

  async model({ type }: { type: string }) {
    return { type, wellnessItems: type === 'headspace' ? await this.fetchWellnessItems() : [] };
  }

  private async fetchWellnessItems() {
    try {
      return (await this.store.find<WellnessItem>('wellness-item', FIRST_PAGE)).records;
    } catch (error) {
      this.logger.warn('failed to fetch wellness items', { error });
      return null;
    }
  }
}
