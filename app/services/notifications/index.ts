import { service } from '@ember/service';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type IntlService from '../intl/index.ts';
import type PlatformService from '../platform/index.ts';
import type ServiceWorkerService from '../service-worker/index.ts';
import { type NotificationAction, ToastList } from './toasts.ts';

export type { NotificationAction } from './toasts.ts';

interface ShowOptions {
  /** If true, the desktop application always shows the notice in the page, and never as a notice of the system. */
  appOnly?: boolean;
  /**
   * Never shows the notice in the page. The user sees it only when the client shows notices outside the page, for
   * example while another window has the focus.
   */
  desktopOnly?: boolean;
  duration?: number | null;
  persistAfterTransition?: boolean;
  showClose?: boolean;
  /**
   * Shows the notice in the page even if the system shows it, too. It stays until the user closes it, or for its
   * `duration`.
   */
  stays?: boolean;
}

const DURATION_MS = 5000;
/** Longer texts are cut. They can contain names from outside, and a name of a million letters would freeze the page. */
const LONGEST_TEXT = 300;

function cut(text: string) {
  if (text.length <= LONGEST_TEXT) return text;
  // Don't leave half of an emoji at the end.
  return `${text.slice(0, LONGEST_TEXT).replace(/[\uD800-\uDBFF]$/, '')}…`;
}

/** Shows notices to the user: results, failures and decisions to take. */
export default class NotificationsService extends createTypedEvented<{ show: [] }>() {
  @service declare intl: IntlService;
  @service declare platform: PlatformService;
  @service declare serviceWorker: ServiceWorkerService;

  toasts = new ToastList();

  /**
   * Shows a notice in the page, or as a notice of the operating system. Returns the notice's entry in the page's list
   * of toasts, or undefined if the page doesn't show the notice now.
   */
  show(icon: string, fullText: string, actions: NotificationAction[] = [], options: ShowOptions = {}) {
    this.trigger('show');
    const text = cut(fullText);
    const toast = () => this.showToast(icon, text, actions, options);
    const isElsewhere = this.platform.getNoticeKind(options.appOnly) !== 'toast';
    const shown = !isElsewhere || options.stays ? toast() : undefined;
    if (isElsewhere)
      void this.serviceWorker.showNotification(text, actions).then((isShown) => isShown || options.stays || toast());
    return shown;
  }

  aliasToShow(icon: string) {
    return (text: string, actions: NotificationAction[] = [], options?: ShowOptions) =>
      this.show(icon, text, actions, options);
  }

  showSuccess = this.aliasToShow('checked');
  showWarning = this.aliasToShow('warning-circle');

  sorry() {
    this.showWarning(this.intl.t('service_notifications.sorry'));
  }

  private showToast(icon: string, text: string, actions: NotificationAction[], options: ShowOptions) {
    const { desktopOnly, stays = false, duration = stays ? null : DURATION_MS } = options;
    if (desktopOnly) return undefined;
    return this.toasts.add({
      text,
      icon,
      actions,
      closeAfter: duration,
      persistAfterTransition: stays || (options.persistAfterTransition ?? false),
      showClose: options.showClose ?? true,
    });
  }
}
