import DuruService from '../../lib/bases/duru-service.ts';

/** The link to a room. */
export default class SocketService extends DuruService {
  hasPlayContentFeature = false;
  hasLocalVideoWebsocketsFeature = false;
}
