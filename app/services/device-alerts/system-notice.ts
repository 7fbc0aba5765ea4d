import type Logger from '../../lib/logger/index.ts';
import { nextTurn } from '../../lib/util/nextTurn.ts';
import type { EmergencySyncPayload } from '../sync/messages.ts';

const SHOWN_MS = 2500;
const GAP_MS = 500;
const ICON = `${import.meta.env.BASE_URL}images/duru_icon_notification.png`;

/**
 * Shows an alert as a notification of the operating system, again and again, so that a user in another tab or program
 * notices it.
 */
export default class SystemNotice {
  #notice?: Notification;
  #timer?: number;

  constructor(
    private logger: Logger,
    /** Returns the alert that this device shows, unless the user has already acknowledged it. */
    private alert: () => EmergencySyncPayload | undefined,
  ) {}

  async show() {
    if (!('Notification' in window)) return this.logger.warn('this browser has no notifications');
    if (Notification.permission === 'default') await Notification.requestPermission();
    const { permission } = Notification;
    if (permission === 'granted') this.open();
    else this.logger.info('notification permission not granted', { permission });
  }

  dismiss() {
    window.clearTimeout(this.#timer);
    this.#notice?.close();
    this.#notice = undefined;
  }

  private open = () => {
    this.dismiss();
    const alert = this.alert();
    // A page that fills the screen can still be behind the windows of other programs.
    if (!alert || (document.fullscreenElement && document.hasFocus())) return;
    try {
      this.#notice = new Notification(alert.message.trim() || 'Emergency Alert', {
        body: 'Click to view emergency alert',
        icon: alert.splash_url.trim() || ICON,
        tag: 'device-alert',
        renotify: true,
      } as NotificationOptions);
    } catch (error) {
      // Browsers on phones refuse this: there, only service workers may show notifications.
      return this.logger.warn('could not open a notification', { error });
    }
    this.#notice.onclick = () => window.focus();
    this.#timer = window.setTimeout(() => void this.flash(), SHOWN_MS);
  };

  /** Closes the notification and opens it again, because users soon overlook one that stays. */
  private flash = async () => {
    this.dismiss();
    await nextTurn();
    this.#timer = window.setTimeout(this.open, GAP_MS);
  };
}
