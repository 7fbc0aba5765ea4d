import config from '../../config/index.ts';
import DuruStorage from '../../session-stores/duru-storage.ts';
import { SETTINGS } from './settings.ts';

/** Stores the settings on the device. */
export default class StorageStore extends DuruStorage {
  key = config.storageKey;
  values = SETTINGS;
}
