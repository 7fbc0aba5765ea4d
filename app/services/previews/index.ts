import type Owner from '@ember/owner';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type SocketService from '../socket/index.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type Preview from './preview.ts';

/**
 * Shows students' screens to the presenter before the class sees them. A preview is a share that the box hides from the
 * class. When the presenter no longer wants a preview, this service ends it, even if the box begins it only then.
 */
export default class PreviewsService extends DuruService {
  @service declare socket: SocketService;

  #wanted = new Set<Preview>();
  /** The ids of the displays that are being ended. */
  #ending = new Set<string>();

  constructor(owner: Owner) {
    super(owner);
    this.socket.listen(this, { display_list: this.follow, transferring: this.follow });
  }

  /** Keeps a preview until it is released. */
  hold(preview: Preview) {
    this.#wanted.add(preview);
  }

  /** Call this when a preview may end. If the class sees the student's share by now, it goes on. */
  release(preview: Preview) {
    this.#wanted.delete(preview);
    this.follow();
  }

  private follow = () => {
    for (const preview of this.#wanted) preview.follow();
    for (const display of this.socket.streamDisplays) {
      if (this.isUnwanted(display) && !this.#ending.has(display.id)) void this.end(display);
    }
  };

  /** Tells whether a display is a preview that this client has begun, but that its presenter no longer wants. */
  private isUnwanted(display: DisplayRecord) {
    const { socket } = this;
    const student = display.data.streamer?.id;
    if (!student || !socket.displayHidden(display) || !socket.displayStartedByMe(display)) return false;
    return ![...this.#wanted].some(({ device }) => device.id === student);
  }

  private async end({ id }: DisplayRecord) {
    const { socket } = this;
    this.#ending.add(id);
    try {
      await socket.readyToDisplay();
      const display = socket.getStreamDisplay(id);
      // A preview takes no screen from anybody, so students keep the control that they have there.
      if (display && this.isUnwanted(display)) await socket.displayNoneWithoutRevoking(display.screens);
    } catch (error) {
      this.logger.warn('could not stop display', { error });
    }
    this.#ending.delete(id);
  }
}
