import config from '../../config/index.ts';
import DuruStorage from '../../session-stores/duru-storage.ts';
import { SETTINGS } from './settings.ts';

/** Keeps the device's settings. */
export default class StorageStore extends DuruStorage {
  key = config.storageKey;
  values = SETTINGS;
}
