import { action } from '@ember/object';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { UnauthenticatedRoute } from '../lib/bases/duru-route.ts';
import type Organisation from '../models/organisation.ts';
import type CurrentUserService from '../services/current-user/index.ts';
import type InfinityService from '../services/infinity/index.ts';
import type PagedList from '../services/infinity/paged-list.ts';
import type NetworkService from '../services/network/index.ts';
import Retries from '../services/network/retries.ts';
import type NotificationsService from '../services/notifications/index.ts';
import { atMost } from '../lib/util/inTime.ts';

type Fetch = (query: Record<string, unknown>, isRetry: boolean) => Promise<PagedList<Organisation>>;
export type SearchKind = 'username' | 'subdomain';

/** After so many ms the screen appears without the list, and says that it is loading. */
const TIMEOUT = 1000;

/** The search for an organisation: what was asked, and what was found. */
export class Model {
  @tracked searchQuery = '';
  @tracked inFlight = true;
  @tracked organisations: PagedList<Organisation> | null = null;

  searchBy: SearchKind = 'username';

  #latest?: symbol;

  constructor(
    private fetchOrganisations: Fetch,
    private retries: Retries,
  ) {}

  /** The list is what the backend found by itself, not the answer to a search. */
  get detected() {
    return this.searchQuery === '';
  }

  /** The backend has not told which organisations are near. */
  private get hasFailed() {
    return this.detected && !this.inFlight && this.organisations === null;
  }

  @action
  search(searchBy: SearchKind, searchQuery: string) {
    this.retries.stop();
    this.inFlight = true;
    this.searchBy = searchBy;
    this.searchQuery = searchQuery;
    return this.refreshOrganisations();
  }

  @action
  clear() {
    return this.search('username', '');
  }

  /** Never fails. A slower, earlier search must not replace the answer to this one. */
  @action
  async refreshOrganisations() {
    const search = (this.#latest = Symbol());
    const query = this.searchQuery ? { [this.searchBy]: this.searchQuery } : { detect: true };
    const organisations = await this.fetchOrganisations(query, this.hasFailed).catch(() => null);
    if (search !== this.#latest) return;
    this.organisations = organisations;
    this.inFlight = false;
    this.retries.report(this.refreshOrganisations, !this.hasFailed);
  }
}

export default class SelectOrg extends UnauthenticatedRoute<Model> {
  @service declare currentUser: CurrentUserService;
  @service declare infinity: InfinityService;
  @service declare network: NetworkService;
  @service declare notifications: NotificationsService;

  #retries?: Retries;

  model() {
    this.#retries?.destroy();
    // The client may have started before the network was ready. Then the list is loaded again soon after.
    this.#retries = new Retries(this.network);
    return new Model(this.fetchOrganisations, this.#retries);
  }

  async afterModel(model: Model) {
    await atMost(model.refreshOrganisations(), TIMEOUT);
  }

  deactivate() {
    this.#retries?.destroy();
  }

  fetchOrganisations: Fetch = async (query, isRetry) => {
    // The district replaces only the list that comes by itself. A search must work while the district's list fails.
    const district = 'detect' in query ? this.currentUser.idpLoginData?.districtId : null;
    if (district) this.logger.info('adding clever district id to search query', { clever_district_id: district });
    try {
      const wanted = district ? { clever_district_id: district } : query;
      const organisations = await this.infinity.model<Organisation>('organisation', { ...wanted, perPage: 10 });
      // Only the district has been used. The sign-in that is under way needs the rest of the record.
      const pending = this.currentUser.idpLoginData;
      if (pending) this.currentUser.idpLoginData = { ...pending, districtId: null };
      return organisations;
    } catch (error) {
      this.logger.warn('failed to load organisations', { error });
      // Once is enough for what the client tries again by itself. The first list comes while the screen is entered.
      if (!isRetry) {
        const text = this.intl.t('routes_select_org.loading_error_notification');
        this.notifications.showWarning(text, [], { persistAfterTransition: true });
      }
      throw error;
    }
  };
}
