import type DuruComponent from '../../../lib/bases/duru-component.ts';

type Screen = Pick<DuruComponent, 'logger' | 'notifications' | 'socket' | 't'>;

/** Tells the user that a question already runs in the room, and offers to end it: a colleague may have forgotten it. */
export function sayAlreadyAsked(screen: Screen, text: string) {
  const { logger, notifications, socket } = screen;
  const running = socket.instantPoll?.started_at;
  const end = async () => {
    // The notice may still be open when the next question runs.
    if (!socket.instantPoll || socket.instantPoll.started_at !== running) return;
    try {
      await socket.stopPoll('instant');
    } catch (error) {
      logger.warn('a forgotten question did not end', { error });
      notifications.sorry();
    }
  };
  notifications.showWarning(text, [
    { text: screen.t('student_assessment_wizard.already_started_end_button'), onClick: end },
  ]);
}
