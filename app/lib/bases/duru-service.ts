import Service from '@ember/service';
import Logger from '../logger/index.ts';

/** One instance for the whole run, created when somebody first asks for it. */
export default class DuruService extends Service {
  logger = Logger.create(this);
}
