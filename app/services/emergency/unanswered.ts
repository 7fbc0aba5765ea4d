import { inTime } from '../../lib/util/inTime.ts';
import { sleep } from '../../lib/util/sleep.ts';
import { raisedEmergencyP, type RaisedEmergency } from '../cloud/operations/alerts.ts';
import type { ListedToast } from '../notifications/toasts.ts';
import type EmergencyService from './index.ts';
import type { Emergency, EmergencyLocation, EmergencyType } from './records.ts';

/** An overloaded backend may carry out an order this long after the client has stopped waiting for the answer. */
const LATE_MS = 120_000;
const LATE_PAUSE_MS = 5000;
/** An alarm waits no longer than this for the list, which shows whether an earlier order was carried out. */
const LOOK_MS = 1000;

/**
 * Reads an emergency from the backend's list. This replaces the answer to the request that raised or ended the
 * emergency, when that answer was lost.
 */
export function readListed({ emergencies, session }: EmergencyService, id?: string): RaisedEmergency | null {
  const listed = emergencies.find((one) => one.id === id);
  const result = raisedEmergencyP(session.read('cache')?.emergencies?.find((raw) => String(raw.id) === id));
  return listed && result.success ? { ...result.value, is_display_alert: listed.is_display_alert } : null;
}

/**
 * Looks out for an emergency that the backend raises or ends after the user was told that the outcome isn't known. Only
 * this client can tell the displays then. `find` returns the emergency as soon as the list shows the outcome.
 */
export async function lookOut(
  service: EmergencyService,
  notice: ListedToast | undefined,
  isCancelled: boolean,
  find: () => RaisedEmergency | null,
) {
  const { currentUser, notifications } = service;
  const { partyKey } = currentUser;
  const end = performance.now() + LATE_MS;
  while (performance.now() < end) {
    await sleep(LATE_PAUSE_MS);
    const hasCome = await service.refreshEmergencies({ isRepeated: true });
    if (service.isDestroying || partyKey !== currentUser.partyKey) return;
    const emergency = hasCome && find();
    if (!emergency) continue;
    if (notice) notifications.toasts.close(notice);
    return service.floodEmergency(emergency, isCancelled);
  }
}

/** The emergencies that the backend has confirmed to this client. None of them belongs to an unanswered order. */
const confirmed = new Set<string>();

export function confirm(emergency: RaisedEmergency | null) {
  if (emergency) confirmed.add(emergency.id);
  return emergency;
}

const keyOf = (type: EmergencyType, location: EmergencyLocation) =>
  [type.id, location.type, 'id' in location && location.id].join();

/** An order for a new emergency. Finds this emergency in the backend's list if the answer is missing. */
export class Order {
  /** The emergencies that the list had before the order. */
  #before: Set<string>;
  /** The box of the user's room. Combined rooms may have none. */
  #boxId?: string | null;
  /** Is set when the client has stopped waiting for the answer. */
  #end = 0;
  /** The notice that the outcome isn't known. */
  #notice?: ListedToast;

  constructor(
    private service: EmergencyService,
    private type: EmergencyType,
    private location: EmergencyLocation,
  ) {
    this.#before = new Set(service.emergencies.map(({ id }) => id));
    this.#boxId = service.socket.room?.box_id;
  }

  find() {
    const { activeEmergencies, isMine } = this.service;
    return activeEmergencies.find(
      (one) =>
        this.isHere(one) &&
        !this.#before.has(one.id) &&
        !confirmed.has(one.id) &&
        one.emergency_type_id === this.type.id &&
        isMine(one),
    );
  }

  private isHere({ box_ids, room_group_id }: Emergency) {
    if (this.location.type === 'room') return !this.#boxId || box_ids === this.#boxId;
    return room_group_id === (this.location.type === 'location' ? this.location.id : null);
  }

  read = () => readListed(this.service, this.find()?.id);

  /** Call this when nobody can tell whether the backend will still raise the emergency. */
  giveUp(notice: ListedToast | undefined) {
    this.#end = performance.now() + LATE_MS;
    this.#notice = notice;
    this.service.unanswered = this;
    void lookOut(this.service, notice, false, this.read);
  }

  /** Call this when another order has raised an emergency. If it was the same order, its outcome is known now. */
  closeNotice(type: EmergencyType, location: EmergencyLocation) {
    const isSame = keyOf(type, location) === keyOf(this.type, this.location);
    if (isSame && this.#notice) this.service.notifications.toasts.close(this.#notice);
  }

  /**
   * Finds the emergency if the user soon orders the same again. Later, the same order means another emergency: the first
   * one may have been a drill.
   */
  findAgain(type: EmergencyType, location: EmergencyLocation) {
    const isSame = keyOf(type, location) === keyOf(this.type, this.location);
    return isSame && performance.now() < this.#end ? this.find() : undefined;
  }
}

/**
 * Finds the emergency that the user has ordered before without an answer, if the backend has raised it since.
 * `isRunning` is false if nobody can tell whether it still goes on, because the list didn't come.
 */
export async function findEarlier(service: EmergencyService, type: EmergencyType, location: EmergencyLocation) {
  const { unanswered } = service;
  if (!unanswered) return {};
  const isRunning = await inTime(service.refreshEmergencies(), LOOK_MS).catch(() => false);
  service.unanswered = undefined;
  return { earlier: unanswered.findAgain(type, location), isRunning };
}
