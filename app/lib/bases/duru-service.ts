import type Owner from '@ember/owner';
import { next } from '@ember/runloop';
import Service from '@ember/service';
import Logger from '../logger/index.ts';

/** The base of most services. Each service exists once, and is created when it is first used. */
export default class DuruService extends Service {
  logger = Logger.create(this);

  constructor(owner: Owner) {
    super(owner);
    if (this.created) next(() => this.isDestroying || this.created?.());
  }

  /**
   * Begins the work that needs other services. Don't begin it in the constructor: the framework keeps a service only
   * after its constructor has returned, so two services that need each other would create each other without end.
   */
  protected created?(): void;
}
