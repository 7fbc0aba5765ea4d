import config from '../../config/index.ts';
import DuruStorage from '../../session-stores/duru-storage.ts';

/** Keeps the device's settings. */
export default class StorageStore extends DuruStorage {
  key = config.storageKey;
  secretPaths = ['saved_users', 'cached_box_setup'];
}
