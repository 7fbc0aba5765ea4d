import { inTime } from '../../lib/util/inTime.ts';
import type { ListedToast } from '../notifications/toasts.ts';
import type EmergencyService from './index.ts';
import type { Emergency, EmergencyLocation, EmergencyType } from './records.ts';

/** An overloaded backend may carry out an order this long after the client has stopped waiting for the answer. */
export const LATE_MS = 120_000;
/** An alarm waits no longer than this for the list, which shows whether an earlier order was carried out. */
const LOOK_MS = 1000;

const keyOf = (type: EmergencyType, location: EmergencyLocation) =>
  [type.id, location.type, 'id' in location && location.id].join();

/**
 * Remembers the user's last order for an emergency that got no answer. The backend may still raise this emergency, even
 * a minute later. If the user orders the same again by then, they mean the same emergency.
 */
export default class Unanswered {
  #last?: {
    key: string;
    /** After this time, the same order means another emergency: the first one may have been a drill. */
    end: number;
    find: () => Emergency | undefined;
    /** Tells the user that the outcome isn't known. */
    notice?: ListedToast;
  };
  /** The emergencies that the backend has confirmed to this client. None of them belongs to an unanswered order. */
  #confirmed = new Set<string>();

  constructor(private service: EmergencyService) {}

  /** Call this before each order: the emergencies that the list already has are others. */
  begin(type: EmergencyType, location: EmergencyLocation) {
    const { service } = this;
    const before = new Set(service.emergencies.map(({ id }) => id));
    const boxId = service.socket.room?.box_id;
    const isHere = ({ box_ids, room_group_id }: Emergency) => {
      // Combined rooms may have no box.
      if (location.type === 'room') return !boxId || box_ids === boxId;
      return room_group_id === (location.type === 'location' ? location.id : null);
    };
    /** Finds the ordered emergency in the backend's list. */
    const find = () =>
      service.activeEmergencies.find(
        (one) =>
          isHere(one) &&
          !before.has(one.id) &&
          !this.#confirmed.has(one.id) &&
          one.emergency_type_id === type.id &&
          service.isMine(one),
      );
    /** Call this when nobody can tell whether the backend will still raise the emergency. */
    const giveUp = (notice?: ListedToast) => {
      this.#last = { key: keyOf(type, location), end: performance.now() + LATE_MS, find, notice };
    };
    return { find, giveUp };
  }

  /** Call this when the backend has raised an emergency. The outcome of an earlier, equal order is known now, too. */
  confirm(id: string, type: EmergencyType, location: EmergencyLocation) {
    this.#confirmed.add(id);
    const { key, notice } = this.#last ?? {};
    if (notice && key === keyOf(type, location)) this.service.notifications.toasts.close(notice);
    this.#last = undefined;
  }

  /** If the user has ordered the same before, finds the emergency that the backend has raised since. */
  find(type: EmergencyType, location: EmergencyLocation) {
    const last = this.#last;
    return last?.key === keyOf(type, location) && performance.now() < last.end ? last.find() : undefined;
  }

  /** Does the same with a new list. If none comes, finds nothing, because the emergency may have ended. */
  async findRunning(type: EmergencyType, location: EmergencyLocation) {
    if (!this.#last) return undefined;
    const hasCome = await inTime(this.service.refreshEmergencies(), LOOK_MS).catch(() => false);
    return hasCome ? this.find(type, location) : undefined;
  }
}
