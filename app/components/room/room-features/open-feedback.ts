import type Transition from '@ember/routing/transition';
import { inTime } from '../../../lib/util/inTime.ts';
import { notesOf } from '../../../lib/util/notesOf.ts';
import type RouteRoom from '../route-room/index.ts';
import type { RoomAction } from './actions.ts';
import type { Place } from './index.ts';

/** If the box hasn't answered after this time, it is asked again. */
const ANSWER_TIMEOUT_MS = 10_000;

/**
 * Opens the screen on which the teacher asks the class a question. If the teacher is sharing the computer's screen, the
 * client usually pauses the share, because the class would see the answers.
 */
export default abstract class OpenFeedback implements RoomAction {
  abstract kind: 'assessment' | 'polling';

  constructor(
    private place: Place,
    private screen?: RouteRoom,
  ) {}

  start = () => {
    const { currentUser, platform, router, socket } = this.place;
    const mayPause = socket.isSharingScreen && currentUser.enableStreamFreeze;
    // `goToStudentFeedback` opens the screen, and pauses the share until the user leaves this screen.
    if (mayPause && this.screen && socket.ownInstantPoll === null) return platform.goToStudentFeedback(this.kind, true);
    const isPaused = mayPause && !this.screen;
    const move = router.transitionTo(`home.rooms.room.student-${this.kind}`);
    // Nobody else needs to pause the share. This pause stays when the user leaves the screen.
    notesOf(move).isPaused = isPaused;
    if (isPaused) void this.pauseAtOnce(move);
  };

  private async pauseAtOnce(move: Transition) {
    const { logger, platform, socket } = this.place;
    if (!socket.myDisplay) return;
    try {
      await inTime(platform.moveOrMinimizeAndFreezeStream(true, 0, socket.myDisplay, false), ANSWER_TIMEOUT_MS);
    } catch (error) {
      logger.warn('could not pause the share', { error });
      // On a slow computer, the screen opens later than the box refuses.
      await Promise.allSettled([move]);
      const pause = await platform.loadQuestionPause();
      pause.repeat();
    }
  }
}
