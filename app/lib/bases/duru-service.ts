import Service from '@ember/service';
import Logger from '../logger/index.ts';

/** The base of most services. Each service exists once, and is created when it is first used. */
export default class DuruService extends Service {
  logger = Logger.create(this);
}
