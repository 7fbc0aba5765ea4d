import type RouteWhiteboard from '../../index.gts';

/** What an option of the menu does when the user chooses it, for example save the drawing. */
type Action = (screen: RouteWhiteboard) => unknown;

export const saveLocal: Action = async ({ boards, notifications, platform, t }) => {
  if (!boards) return;
  boards.finish();
  try {
    if (!(await platform.saveCanvas(boards.getDataUrl('jpeg')))) return;
    notifications.show('check', t('route_whiteboard.saved_notification'));
  } catch {
    // `saveCanvas` has already logged why it could not save the picture.
    notifications.showWarning(t('route_whiteboard.save_error_notification'));
  }
};

export const copy: Action = async ({ boards, logger, notifications, platform, t }) => {
  if (!boards) return;
  try {
    await platform.copyImageToClipboard(boards.getDataUrl('png'));
    notifications.show('check', t('route_whiteboard.clipboard_copied_notification'));
  } catch (error) {
    logger.error('error while copying image to clipboard', { error });
    notifications.showWarning(t('route_whiteboard.clipboard_copied_error_notification'));
  }
};

export const share: Action = ({ boards, platform }) => boards && platform.saveToShareSheet(boards.getDataUrl('jpeg'));

/** Opens the screen on which the user asks the class a question. The user's share is paused meanwhile. */
export const askClass =
  (kind: 'assessment' | 'polling'): Action =>
  ({ platform, socket }) =>
    platform.goToStudentFeedback(kind, !socket.ownInstantPoll && platform.canPauseShare);
