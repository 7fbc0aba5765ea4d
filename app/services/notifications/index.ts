import { service } from '@ember/service';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type IntlService from '../intl/index.ts';
import type PlatformService from '../platform/index.ts';
import type ServiceWorkerService from '../service-worker/index.ts';
import { type NotificationAction, ToastList } from './toasts.ts';

export type { NotificationAction } from './toasts.ts';

export interface ShowOptions {
  /** On the desktop shell a toast, whatever the window's state. */
  appOnly?: boolean;
  /** Never a toast. */
  desktopOnly?: boolean;
  duration?: number | null;
  persistAfterTransition?: boolean;
  showClose?: boolean;
  /** In the page until somebody closes it, wherever the user looks now. */
  stays?: boolean;
}

const DURATION = 5000;
/** Names in notices come from outside. One of a million letters would freeze the page. */
const LONGEST_TEXT = 300;

function cut(text: string) {
  if (text.length <= LONGEST_TEXT) return text;
  // No half of an emoji may stay at the end.
  return `${text.slice(0, LONGEST_TEXT).replace(/[\uD800-\uDBFF]$/, '')}…`;
}

/** How screens and services tell the user of a result, a failure or a decision to take. */
export default class NotificationsService extends createTypedEvented<{ show: [] }>() {
  @service declare intl: IntlService;
  @service declare platform: PlatformService;
  @service declare serviceWorker: ServiceWorkerService;

  toasts = new ToastList();

  /** Returns the notice's place in the page, unless it is shown elsewhere. */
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
    const { desktopOnly, duration, stays = false } = options;
    if (desktopOnly) return undefined;
    return this.toasts.add({
      text,
      icon,
      actions,
      closeAfter: stays ? null : duration === undefined ? DURATION : duration,
      persistAfterTransition: stays || (options.persistAfterTransition ?? false),
      showClose: options.showClose ?? true,
    });
  }
}
