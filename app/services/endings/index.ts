import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import { DisplayType } from '../../lib/enums/index.ts';
import type AppletService from '../applet/index.ts';
import type SocketService from '../socket/index.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type TimerService from '../timer/index.ts';

/**
 * Knows what ends together with something in the room, and when the user is asked first. Buttons that stop one
 * display call `stop` of this service.
 *
 * | This ends          | With it ends                                                              |
 * | ------------------ | ------------------------------------------------------------------------- |
 * | a share or a film  | the room's applet, such as a quiz, but not Live Captions and a whiteboard |
 * | the last display   | the room's countdown; the user is asked first                             |
 *
 * Students who stop their own share end no applet with it: the class goes on with its quiz.
 */
export default class EndingsService extends DuruService {
  @service declare applet: AppletService;
  @service declare socket: SocketService;
  @service declare timer: TimerService;

  /**
   * Stops a display. If the countdown would end with it, this only asks the user, and resolves with false. When the
   * user agrees, both end. Null means this client's share: while the link is lost, the box's list of displays is
   * missing.
   */
  async stop(display: DisplayRecord | null) {
    const { applet, socket, timer } = this;
    if (display && timer.shouldShowTimerModal(display)) timer.showStopSharingModal = true;
    if (display && timer.showStopSharingModal) return false;
    const endsApplet = applet.canStartApplet && display?.type !== DisplayType.WIDGET && applet.isGenericAppletRunning;
    await Promise.all([
      display ? socket.takeOff(display) : socket.stopMyDisplay(),
      endsApplet &&
        socket.stopApplet().catch((error: unknown) => this.logger.warn('the applet did not stop', { error })),
    ]);
    return true;
  }
}
