import DuruService from '../../lib/bases/duru-service.ts';

/** The room's USB devices, which only a program beside the client can reach; a browser page has none. */
export default class UsbService extends DuruService {
  isAvailable = false;

  disconnect() {
    return Promise.resolve();
  }
}
