import { service } from '@ember/service';
import { AuthenticatedRoute } from '../../lib/bases/duru-route.ts';
import type MessagesService from '../../services/messages/index.ts';

export default class Messages extends AuthenticatedRoute {
  @service declare messages: MessagesService;

  /** Puts the stored messages into the record store, where the screen looks for the one that is opened or deleted. */
  model() {
    return this.messages.localMessages;
  }
}
