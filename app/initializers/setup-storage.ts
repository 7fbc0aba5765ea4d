import type Application from '@ember/application';
import StorageStore from '../services/storage/store.ts';

export default {
  initialize(application: Application) {
    application.register('session-store:storage', StorageStore);
  },
};
