import DuruService from '../../lib/bases/duru-service.ts';

/** The application's own window. A browser page can't bring itself forward, so there is nothing to do for it. */
export default class ShellService extends DuruService {
  show() {}
}
