import { waitUntil } from '../../lib/util/waitUntil.ts';
import type { RaisedEmergency } from '../cloud/operations/alerts.ts';
import type { ListedToast } from '../notifications/toasts.ts';
import type EmergencyService from './index.ts';

const LOOK_EVERY_MS = 500;

/** Tells the boxes that an emergency has started or ended. Then warns the user if some boxes haven't confirmed this. */
export default class Deliveries {
  /**
   * While the client tells the boxes of an emergency or of its end, this holds a controller that can stop it. The keys
   * are the ids of the emergencies.
   */
  #running = new Map<string, AbortController>();
  /**
   * The running emergencies that this client has reported to boxes. The value is the notice about boxes that haven't
   * confirmed the emergency, if there is one.
   */
  #raised = new Map<string, ListedToast | undefined>();

  constructor(private service: EmergencyService) {}

  get isRunning() {
    return this.#running.size > 0;
  }

  get raised() {
    return [...this.#raised.keys()];
  }

  /** Closes the notice of an emergency that has ended, because it still says that the emergency has been triggered. */
  forget(id: string) {
    const notice = this.#raised.get(id);
    this.#raised.delete(id);
    // Two emergencies share one warning in this client's window if its text is the same. Keep it for the other
    // emergency.
    const isShared = [...this.#raised.values()].includes(notice);
    if (notice && !isShared) this.service.notifications.toasts.close(notice);
  }

  async deliver({ authentication_token, box_list, id }: RaisedEmergency, isCancelled: boolean) {
    const { currentUser, logger, socket } = this.service;
    const { partyKey } = currentUser;
    const delivery = new AbortController();
    // Stop the earlier delivery: a slow one could bring the alert back to boxes that have already heard of its end.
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

  /**
   * Tells the user how many boxes haven't confirmed an emergency or its end. Waits until the user has acknowledged the
   * alert, which covers the page and would hide the notice.
   */
  private async tell(
    id: string,
    counts: { isCancelled: boolean; missing: number; total: number },
    partyKey: string | null,
  ) {
    const { service } = this;
    await waitUntil(() => service.isDestroying || !service.activeUnacknowledgedDeviceAlert, LOOK_EVERY_MS);
    if (service.isDestroying || partyKey !== service.currentUser.partyKey) return;
    if (!counts.isCancelled && !this.#raised.has(id)) return;
    const text = service.intl.t('service_emergency.displays_not_reached_icu', counts);
    const notice = service.notifications.showWarning(text, [], { stays: true });
    if (!counts.isCancelled) this.#raised.set(id, notice);
  }
}
