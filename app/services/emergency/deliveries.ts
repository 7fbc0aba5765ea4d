import { waitUntil } from '../../lib/util/waitUntil.ts';
import type { RaisedEmergency } from '../cloud/operations/alerts.ts';
import type { ListedToast } from '../notifications/toasts.ts';
import type EmergencyService from './index.ts';

const LOOK_EVERY_MS = 500;

/** What this client has told boxes about an emergency. */
interface Report {
  id: string;
  emergency: RaisedEmergency;
  isCancelled: boolean;
  /** The emergencies that this client knew at that time. */
  known: Set<string>;
  /** Whether the user who has raised or ended the emergency is still signed in. */
  isSameParty: () => boolean;
  /** Is true once the client tells the user about boxes that haven't confirmed this. It does so only once. */
  isTold: boolean;
  /** The notice about boxes that haven't confirmed this, if there is one. */
  notice?: ListedToast;
}

/**
 * Whether a notice about this report would mislead the user: it says that an emergency was triggered, but that one has
 * ended, or it says that an emergency was cancelled, but another one has begun since.
 */
const isOutdated = ({ id, isCancelled, known }: Report, running: Set<string>) =>
  isCancelled ? [...running].some((one) => !known.has(one)) : !running.has(id);

/** Tells the boxes that an emergency has started or ended. Then warns the user if some boxes haven't confirmed this. */
export default class Deliveries {
  /**
   * While the client tells the boxes of an emergency or of its end, this holds a controller that can stop it. The keys
   * are the ids of the emergencies.
   */
  #running = new Map<string, AbortController>();
  /** The last report about each emergency, by the emergency's id. */
  #reports = new Map<string, Report>();
  /** The ids in the backend's last list. */
  #listed = new Set<string>();

  constructor(private service: EmergencyService) {
    service.platform.on('local_network_allowed', this.repeat);
  }

  get isRunning() {
    return this.#running.size > 0;
  }

  get reports() {
    return [...this.#reports.values()];
  }

  /**
   * Called when the backend's list of running emergencies has come. Closes the notices that are outdated. `whenAsked` has
   * the reports that this client had sent when it asked for the list.
   */
  handleList(running: Set<string>, whenAsked: Report[]) {
    const hasOneEnded = [...this.#listed].some((id) => !running.has(id));
    this.#listed = running;
    for (const report of whenAsked) {
      // The client may have ended this emergency since it asked for the list.
      const isLast = this.#reports.get(report.id) === report;
      if (isOutdated(report, running)) this.forget(report);
      // Two teachers may have raised the same alarm. Displays show only one of them, and nothing once that one has ended.
      else if (hasOneEnded && isLast && !report.isCancelled) void this.send(report);
    }
  }

  private forget(report: Report) {
    const { id, notice } = report;
    if (this.#reports.get(id) === report) this.#reports.delete(id);
    // Two emergencies share one warning in this client's window if its text is the same. Keep it for the other
    // emergency.
    const isShared = this.reports.some((other) => other.notice === notice);
    if (notice && !isShared) this.service.notifications.toasts.close(notice);
  }

  async deliver(emergency: RaisedEmergency, isCancelled: boolean) {
    const { id } = emergency;
    const last = this.#reports.get(id);
    if (last) this.forget(last);
    const known = new Set([id, ...this.service.emergencies.map((one) => one.id)]);
    const isSameParty = this.service.currentUser.watchParty();
    const report = { id, emergency, isCancelled, isSameParty, isTold: false, known };
    this.#reports.set(id, report);
    await this.send(report);
  }

  /**
   * Tells the boxes everything again. The browser may ask the user only now, at the first emergency, whether this page may
   * reach the boxes, and the client doesn't wait for the answer.
   */
  private repeat = () => {
    for (const { emergency, isCancelled, isSameParty } of this.reports)
      if (isSameParty()) void this.deliver(emergency, isCancelled);
  };

  private async send(report: Report) {
    const { emergency, id, isCancelled } = report;
    const { logger, socket } = this.service;
    const delivery = new AbortController();
    // Stop the earlier delivery: a slow one could bring the alert back to boxes that have already heard of its end.
    this.#running.get(id)?.abort();
    this.#running.set(id, delivery);
    const whenThrough = (missing: number) => {
      if (this.#running.get(id) === delivery) this.#running.delete(id);
      if (missing > 0 && !report.isTold) void this.tell(report, missing);
    };
    // The delivery notes its results in this list.
    const boxes = emergency.box_list.map((box) => ({ ...box }));
    try {
      const options = { signal: delivery.signal, whenThrough };
      await socket.floodEmergency(id, emergency.authentication_token, boxes, isCancelled, options);
    } catch (error) {
      logger.error('could not flood emergencies', { emergency: id, error, isCancelled });
      // The delivery is still running if it has never begun, because its code couldn't be loaded.
      if (this.#running.get(id) === delivery) whenThrough(boxes.length);
    }
  }

  /**
   * Tells the user how many boxes haven't confirmed an emergency or its end. Waits until the user has acknowledged the
   * alert, which covers the page and would hide the notice.
   */
  private async tell(report: Report, missing: number) {
    const { service } = this;
    const { emergency, isCancelled, isSameParty } = report;
    report.isTold = true;
    await waitUntil(() => service.isDestroying || !service.activeUnacknowledgedDeviceAlert, LOOK_EVERY_MS);
    if (service.isDestroying || !isSameParty()) return;
    if (this.#reports.get(report.id) !== report) return;
    const text = service.intl.t('service_emergency.displays_not_reached_icu', {
      isCancelled,
      missing,
      total: emergency.box_list.length,
    });
    report.notice = service.notifications.showWarning(text, [], { stays: true });
  }
}
