import DuruService from '../../lib/bases/duru-service.ts';

/** Lets this computer use the USB devices of the room. That takes a native program, which browser pages don't have. */
export default class UsbService extends DuruService {
  isAvailable = false;

  disconnect() {
    return Promise.resolve();
  }
}
