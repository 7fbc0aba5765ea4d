import { waitUntil } from '../../lib/util/waitUntil.ts';
import type { RaisedEmergency } from '../cloud/operations/alerts.ts';
import type { ListedToast } from '../notifications/toasts.ts';
import type EmergencyService from './index.ts';

const LOOK_EVERY_MS = 500;
/** A notice about an end goes after this time, so that it doesn't stand above the next emergency. */
const END_NOTICE_MS = 60_000;

/** What this client has told boxes about an emergency. */
interface Delivery {
  emergency: RaisedEmergency;
  isCancelled: boolean;
  isRunning: boolean;
  /** Whether the user who has raised or ended the emergency is still signed in. */
  isSameParty: () => boolean;
  /** The notice about boxes that haven't confirmed this, if there is one. */
  notice?: ListedToast;
  stopping: AbortController;
}

/** Tells the boxes that an emergency has started or ended. Then warns the user if some boxes haven't confirmed this. */
export default class Deliveries {
  /** The last delivery about each emergency, by the emergency's id. */
  #last = new Map<string, Delivery>();

  constructor(private service: EmergencyService) {}

  get isRunning() {
    return [...this.#last.values()].some(({ isRunning }) => isRunning);
  }

  find(id: string) {
    return this.#last.get(id)?.emergency;
  }

  private get own() {
    return [...this.#last.values()].filter(({ isSameParty, stopping }) => isSameParty() && !stopping.signal.aborted);
  }

  /**
   * Tells the boxes everything again. The browser may ask the user only now, at the first emergency, whether this page may
   * reach the boxes, and the client doesn't wait for the answer.
   */
  repeat = () => {
    for (const { emergency, isCancelled } of this.own) void this.deliver(emergency, isCancelled);
  };

  /** Called with the ids of the emergencies in the backend's last list and in its new one. */
  handleList(before: Set<string>, running: Set<string>) {
    const hasEnded = (id: string) => before.has(id) && !running.has(id);
    if (![...before].some(hasEnded)) return;
    for (const delivery of this.own.filter(({ isCancelled }) => !isCancelled)) {
      const { emergency } = delivery;
      if (hasEnded(emergency.id)) this.stop(delivery);
      // Two teachers may have raised the same alarm. Displays show only one of them, and nothing once that one has ended.
      else if (running.has(emergency.id)) void this.deliver(emergency, false);
    }
  }

  async deliver(emergency: RaisedEmergency, isCancelled: boolean) {
    const { currentUser, logger, socket } = this.service;
    const { authentication_token, id } = emergency;
    const last = this.#last.get(id);
    // The backend's answer to a new emergency can come after the user has already ended it.
    if (last?.isCancelled && !isCancelled) return;
    // A slow delivery could bring the alert back to boxes that have already heard of its end.
    if (last) this.stop(last);
    const stopping = new AbortController();
    const isSameParty = currentUser.watchParty();
    const delivery: Delivery = { emergency, isCancelled, isRunning: true, isSameParty, stopping };
    this.#last.set(id, delivery);
    const whenThrough = (missing: number) => {
      delivery.isRunning = false;
      if (missing > 0) void this.warn(delivery, missing);
    };
    // The boxes' answers are noted in this list.
    const boxes = emergency.box_list.map((box) => ({ ...box }));
    try {
      const options = { signal: stopping.signal, whenThrough };
      await socket.floodEmergency(id, authentication_token, boxes, isCancelled, options);
    } catch (error) {
      logger.error('could not flood emergencies', { emergency: id, error, isCancelled });
    }
  }

  private stop(delivery: Delivery) {
    delivery.isRunning = false;
    delivery.stopping.abort();
    if (delivery.notice) this.service.notifications.toasts.close(delivery.notice);
  }

  /** Tells the user how many boxes haven't confirmed an emergency or its end. */
  private async warn(delivery: Delivery, missing: number) {
    const { service } = this;
    const { emergency, isCancelled, isSameParty, stopping } = delivery;
    // The alert covers the page until the user has acknowledged it, and would hide the notice.
    await waitUntil(() => service.isDestroying || !service.activeUnacknowledgedDeviceAlert, LOOK_EVERY_MS);
    if (service.isDestroying || stopping.signal.aborted || !isSameParty()) return;
    const total = emergency.box_list.length;
    const text = service.intl.t('service_emergency.displays_not_reached_icu', { isCancelled, missing, total });
    const duration = isCancelled ? END_NOTICE_MS : null;
    delivery.notice = service.notifications.showWarning(text, [], { duration, stays: true });
  }
}
