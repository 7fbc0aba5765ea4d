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
import Span from '../lib/util/span.ts';

type Fetch = (query: Record<string, unknown>, isRetry: boolean) => Promise<PagedList<Organisation>>;
export type SearchKind = 'username' | 'subdomain';

/** After this time, the screen appears without the list, and shows that the list is loading. */
const TIMEOUT_MS = 1000;

/** A search for an organisation, and its result. */
export class Model {
  @tracked searchQuery = '';
  @tracked inFlight = true;
  @tracked organisations: PagedList<Organisation> | null = null;

  searchBy: SearchKind = 'username';

  #search = new Span();

  constructor(
    private fetchOrganisations: Fetch,
    private retries: Retries,
  ) {}

  /** True while there is no search text. The client then lists the organisations that the backend suggests. */
  get detected() {
    return this.searchQuery === '';
  }

  /**
   * True when the list of organisations that the backend finds by itself could not be loaded. The client then repeats
   * the request.
   */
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
    this.#search.end();
    const isLatest = this.#search.watch();
    const query = this.searchQuery ? { [this.searchBy]: this.searchQuery } : { detect: true };
    const organisations = await this.fetchOrganisations(query, this.hasFailed).catch(() => null);
    if (!isLatest()) return;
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
    // If the client has started before the network was ready, the first request for the list fails. This repeats the
    // request soon after.
    this.#retries = new Retries(this.network);
    return new Model(this.fetchOrganisations, this.#retries);
  }

  async afterModel(model: Model) {
    await atMost(model.refreshOrganisations(), TIMEOUT_MS);
  }

  deactivate() {
    this.#retries?.destroy();
    // The user may leave before the schools of the district are loaded. Without a `partialId`, they have to sign in anew,
    // and the login form would wait for ever for a sign-in that is over.
    const { idpLoginData } = this.currentUser;
    if (idpLoginData?.districtId && !idpLoginData.partialId) this.currentUser.idpLoginData = null;
  }

  fetchOrganisations: Fetch = async (query, isRetry) => {
    // The list that loads by itself shows the schools of the district that an identity provider has named, if there is
    // one. A search by the user ignores the district.
    const district = 'detect' in query ? this.currentUser.idpLoginData?.districtId : null;
    if (district) this.logger.info('adding clever district id to search query', { clever_district_id: district });
    try {
      const wanted = district ? { clever_district_id: district } : query;
      const organisations = await this.infinity.model<Organisation>('organisation', { ...wanted, perPage: 10 });
      // The list of the district's schools is loaded, so forget the district. Keep `partialId`: with it, the client
      // signs the user in at the school that they choose. Without a `partialId`, the user has to sign in anew.
      const pending = this.currentUser.idpLoginData;
      if (pending?.districtId) {
        this.currentUser.idpLoginData = pending.partialId ? { ...pending, districtId: null } : null;
      }
      return organisations;
    } catch (error) {
      this.logger.warn('failed to load organisations', { error });
      // Warn the user only when the list of organisations fails to load, not when the client's own retry fails, too.
      // Loading may have failed before this screen opens, so keep the warning when it opens.
      if (!isRetry) {
        const text = this.intl.t('routes_select_org.loading_error_notification');
        this.notifications.showWarning(text, [], { persistAfterTransition: true });
      }
      throw error;
    }
  };
}
