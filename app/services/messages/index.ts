import DuruService from '../../lib/bases/duru-service.ts';

/** The user's inbox. */
export default class MessagesService extends DuruService {
  hasUnreadMessages = false;

  check() {
    return Promise.resolve();
  }
}
