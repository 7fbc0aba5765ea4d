import type RouteRoom from '../route-room/index.ts';
import type { RoomAction } from './actions.ts';
import type { Place } from './index.ts';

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
    const { platform, router, socket } = this.place;
    const isInHeader = !this.screen;
    // The header's pause stays when the user leaves the screen.
    if (platform.canPauseShare && (isInHeader || socket.ownInstantPoll === null)) {
      return platform.goToStudentFeedback(this.kind, !isInHeader, isInHeader);
    }
    return router.transitionTo(`home.rooms.room.student-${this.kind}`);
  };
}
