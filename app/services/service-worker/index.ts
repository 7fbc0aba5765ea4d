import { registerDestructor } from '@ember/destroyable';
import DuruService from '../../lib/bases/duru-service.ts';
import { uuid } from '../../lib/util/uuid.ts';
import type { NotificationAction } from '../notifications/toasts.ts';

const CHANNEL = 'duru-app-service-worker';
const SCRIPT = `${import.meta.env.BASE_URL}service-worker.js`;
const ICON = `${import.meta.env.BASE_URL}images/duru_icon_notification.png`;

type Message =
  | { type: 'notificationActionClick'; data: { tag: string; action: string } }
  | { type: 'notificationClose'; data: { tag: string } };

/** Notices outside the page, for a user who looks elsewhere: the page's service worker shows them. */
export default class ServiceWorkerService extends DuruService {
  /** What the buttons of each notice do; a notice's actions run at most once. */
  notificationActionsByTag = new Map<string, Map<string, () => unknown>>();

  listenForEvents() {
    if (!('BroadcastChannel' in window)) return;
    this.register();
    const channel = new BroadcastChannel(CHANNEL);
    channel.addEventListener('message', this.handleMessage);
    registerDestructor(this, () => channel.close());
  }

  async showNotification(text: string, actions: NotificationAction[]) {
    const registration = await this.activeRegistration();
    if (!registration) return false;

    const tag = uuid();
    const buttons = actions.map((action) => ({ ...action, id: uuid() }));
    this.notificationActionsByTag.set(tag, new Map(buttons.map(({ id, onClick }) => [id, onClick])));
    const options = {
      body: text,
      icon: ICON,
      tag,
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
    const actions = this.notificationActionsByTag.get(data.tag);
    this.notificationActionsByTag.delete(data.tag);
    if (type === 'notificationActionClick') actions?.get(data.action)?.();
  };

  /** A page over plain HTTP has no service worker; its notices stay inside the page. */
  private register() {
    if (!('serviceWorker' in navigator)) return;
    navigator.serviceWorker
      .register(SCRIPT)
      .catch((error: unknown) => this.logger.warn('service worker registration failed', { error }));
  }

  private async activeRegistration() {
    if (!('serviceWorker' in navigator)) return null;
    // The promise `ready` would wait for ever where nothing is registered.
    const registration = await navigator.serviceWorker.getRegistration().catch(() => undefined);
    return registration?.active ? registration : null;
  }
}
