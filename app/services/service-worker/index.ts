import { registerDestructor } from '@ember/destroyable';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import { uuid } from '../../lib/util/uuid.ts';
import type { NotificationAction } from '../notifications/toasts.ts';
import type ShellService from '../shell/index.ts';

const CHANNEL = 'duru-app-service-worker';
const SCRIPT = `${import.meta.env.BASE_URL}service-worker.js`;
const ICON = `${import.meta.env.BASE_URL}images/duru_icon_notification.png`;

type Message =
  | { type: 'notificationClick'; data?: undefined }
  | { type: 'notificationActionClick'; data: { tag: string; action: string } }
  | { type: 'notificationClose'; data: { tag: string } };

/** Shows notices outside the page, with the help of the service worker. */
export default class ServiceWorkerService extends DuruService {
  @service declare shell: ShellService;

  /**
   * What the buttons of notices do, by the notice's tag and the button's id. A notice's entry is removed when the user
   * has clicked or closed the notice.
   */
  notificationActionsByTag = new Map<string, Map<string, () => unknown>>();

  listenForEvents() {
    if (!('BroadcastChannel' in window)) return;
    this.register();
    try {
      const channel = new BroadcastChannel(CHANNEL);
      channel.addEventListener('message', this.handleMessage);
      registerDestructor(this, () => channel.close());
    } catch (error) {
      // Some browsers refuse a channel to a page that may store nothing.
      this.logger.warn('the service worker can’t reach this page', { error });
    }
  }

  async showNotification(text: string, actions: NotificationAction[]) {
    const registration = await this.activeRegistration();
    if (!registration) return false;

    // The system replaces a notice by the next one with the same tag. With `renotify`, the user hears of that one, too.
    const tag = text;
    const buttons = actions.map((action) => ({ ...action, id: uuid() }));
    this.notificationActionsByTag.set(tag, new Map(buttons.map(({ id, onClick }) => [id, onClick])));
    const options = {
      body: text,
      icon: ICON,
      tag,
      renotify: true,
      actions: buttons.map(({ id, text: title }) => ({ action: id, title })),
    };
    try {
      await registration.showNotification('Duru', options);
      return true;
    } catch (error) {
      this.logger.warn('service worker showNotification failed', { error });
      this.notificationActionsByTag.delete(tag);
      return false;
    }
  }

  handleMessage = ({ data: { type, data } }: MessageEvent<Message>) => {
    // The user has clicked a notice. The service worker can bring a browser page to the front, but not the hidden
    // window of an application, so the client shows its window itself.
    if (type === 'notificationClick') return this.shell.show();
    const actions = this.notificationActionsByTag.get(data.tag);
    this.notificationActionsByTag.delete(data.tag);
    if (type === 'notificationActionClick') actions?.get(data.action)?.();
  };

  /** Registers the service worker, unless the browser offers none, as on most pages over plain HTTP. */
  private register() {
    if (!('serviceWorker' in navigator)) return;
    navigator.serviceWorker
      .register(SCRIPT)
      .catch((error: unknown) => this.logger.warn('service worker registration failed', { error }));
  }

  private async activeRegistration() {
    if (!('serviceWorker' in navigator)) return null;
    // Don't wait for `serviceWorker.ready` here: without a registered service worker, it never resolves.
    const registration = await navigator.serviceWorker.getRegistration().catch(() => undefined);
    return registration?.active ? registration : null;
  }
}
