/** Where a notice appears: in the page ("toast") or outside it (the others). */
export type NoticeKind = 'toast' | 'service-worker' | 'system';

export interface Surroundings {
  wrapper: string;
  appOnly: boolean;
  /** The page has the input focus. */
  focused: boolean;
  /** The permission to show notifications. Is undefined in browsers without notifications. */
  permission?: NotificationPermission;
  /**
   * The state of the client's window. Only in the desktop application, it decides whether a notice appears in the page
   * or as a notice of the system.
   */
  window?: { visible: boolean; focused: boolean; contentHeight: number };
}

/** In the desktop application, a page must be higher than this to have room for toasts, the notices in the page. */
const LOWEST_WINDOW_PX = 300;

export function kindOfNotice({ wrapper, appOnly, focused, permission, window }: Surroundings): NoticeKind {
  if (wrapper === 'browser') return focused || permission !== 'granted' ? 'toast' : 'service-worker';
  if (wrapper === 'electron' && !appOnly && window) {
    return window.visible && window.focused && window.contentHeight > LOWEST_WINDOW_PX ? 'toast' : 'system';
  }
  return 'toast';
}
