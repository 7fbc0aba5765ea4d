/**
 * Where a notice appears: in the page ("toast"), or outside it if the user looks at another window and the system can
 * show notices. Notices that stay until the user closes them appear in both places.
 */
export type NoticeKind = 'toast' | 'service-worker' | 'system';

export interface Surroundings {
  wrapper: string;
  appOnly: boolean;
  /** The page has the input focus. */
  focused: boolean;
  /** The permission to show notifications. Is undefined in browsers without notifications. */
  permission?: NotificationPermission;
  /** The state of the application's window. It matters only in the desktop application. */
  window?: { visible: boolean; focused: boolean; contentHeight: number };
}

/**
 * In a window that is lower than this, the desktop application shows no toasts (notices in the page), because they
 * would cover everything.
 */
export const LOWEST_WINDOW_PX = 300;

export function kindOfNotice({ wrapper, appOnly, focused, permission, window }: Surroundings): NoticeKind {
  if (wrapper === 'browser') return focused || permission !== 'granted' ? 'toast' : 'service-worker';
  if (wrapper === 'electron' && !appOnly && window) {
    return window.visible && window.focused && window.contentHeight > LOWEST_WINDOW_PX ? 'toast' : 'system';
  }
  return 'toast';
}
