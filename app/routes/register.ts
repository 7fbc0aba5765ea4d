import { service } from '@ember/service';
import { UnauthenticatedRoute } from '../lib/bases/duru-route.ts';
import type User from '../models/user.ts';
import type StoreService from '../services/store/index.ts';

export default class Register extends UnauthenticatedRoute<User> {
  @service declare store: StoreService;

  model() {
    return this.store.createRecord<User>('user', {});
  }
}
