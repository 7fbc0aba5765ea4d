import { waitUntil } from '../../lib/util/waitUntil.ts';
import type { RaisedEmergency } from '../cloud/operations/alerts.ts';
import type { ListedToast } from '../notifications/toasts.ts';
import type EmergencyService from './index.ts';

/** In ms. */
const LOOK_EVERY = 500;

/** Brings alerts, and their ends, to the displays. Whoever has raised or ended one hears how many have not confirmed it. */
export default class Deliveries {
  /** The last one of each emergency. */
  #running = new Map<string, AbortController>();
  /** The emergencies raised here that go on, each with the notice on displays that haven't confirmed it, if any. */
  #raised = new Map<string, ListedToast | undefined>();

  constructor(private service: EmergencyService) {}

  get isRunning() {
    return this.#running.size > 0;
  }

  get raised() {
    return [...this.#raised.keys()];
  }

  /** The emergency has ended, and "has been triggered" would contradict that. */
  forget(id: string) {
    const notice = this.#raised.get(id);
    this.#raised.delete(id);
    // Notices with the same text are one.
    const isShared = [...this.#raised.values()].includes(notice);
    if (notice && !isShared) this.service.notifications.toasts.close(notice);
  }

  async deliver({ authentication_token, box_list, id }: RaisedEmergency, isCancelled: boolean) {
    const { currentUser, logger, socket } = this.service;
    const { partyKey } = currentUser;
    const delivery = new AbortController();
    // A slow delivery of the alert would bring it back to displays that have heard of its end.
    this.#running.get(id)?.abort();
    this.#running.set(id, delivery);
    if (isCancelled) this.forget(id);
    else this.#raised.set(id, undefined);
    const whenThrough = (missing: number) => {
      if (this.#running.get(id) === delivery) this.#running.delete(id);
      if (missing > 0) void this.tell(id, { isCancelled, missing, total: box_list.length }, partyKey);
    };
    try {
      const options = { signal: delivery.signal, whenThrough };
      await socket.floodEmergency(id, authentication_token, box_list, isCancelled, options);
    } catch (error) {
      logger.error('could not flood emergencies', { emergency: id, error, isCancelled });
    }
  }

  /** The alert covers the page of whoever has raised it. Nobody could read a notice beneath it. */
  private async tell(
    id: string,
    counts: { isCancelled: boolean; missing: number; total: number },
    partyKey: string | null,
  ) {
    const { service } = this;
    await waitUntil(() => service.isDestroying || !service.activeUnacknowledgedDeviceAlert, LOOK_EVERY);
    if (service.isDestroying || partyKey !== service.currentUser.partyKey) return;
    if (!counts.isCancelled && !this.#raised.has(id)) return;
    const text = service.intl.t('service_emergency.displays_not_reached_icu', counts);
    const notice = service.notifications.showWarning(text, [], { stays: true });
    if (!counts.isCancelled) this.#raised.set(id, notice);
  }
}
