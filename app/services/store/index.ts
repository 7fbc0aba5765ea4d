import { JSONAPICache } from '@warp-drive/json-api';
import { useLegacyStore } from '@warp-drive/legacy';

const Store = useLegacyStore({ linksMode: false, legacyRequests: true, cache: JSONAPICache });

/** The records that come from the backend. */
export default class StoreService extends Store {
  /** When the backend last took over what a user had changed. */
  changedAt = 0;
}
