/** Where a notice appears, so that the user sees it without being shown it twice. */
export type NoticeKind = 'toast' | 'service-worker' | 'system';

export interface Surroundings {
  wrapper: string;
  appOnly: boolean;
  /** The page has the input focus. */
  focused: boolean;
  /** What the browser says of notifications; nothing where it has none. */
  permission?: NotificationPermission;
  /** The desktop shell's window. */
  window?: { visible: boolean; focused: boolean; contentHeight: number };
}

/** In a lower window the toasts would cover everything; they are hidden there. */
export const LOWEST_WINDOW = 300;

export function kindOfNotice({ wrapper, appOnly, focused, permission, window }: Surroundings): NoticeKind {
  if (wrapper === 'browser') return focused || permission !== 'granted' ? 'toast' : 'service-worker';
  if (wrapper === 'electron' && !appOnly && window) {
    return window.visible && window.focused && window.contentHeight > LOWEST_WINDOW ? 'toast' : 'system';
  }
  return 'toast';
}
