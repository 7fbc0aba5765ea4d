import { atMost, inTime } from '../../lib/util/inTime.ts';
import { sleep } from '../../lib/util/sleep.ts';
import { isNotFound, isSurelyUndone, isUnanswered } from '../cloud/failure.ts';
import { raisedEmergencyP, type RaisedEmergency } from '../cloud/operations/alerts.ts';
import type { ListedToast } from '../notifications/toasts.ts';
import { findOut } from './find-out.ts';
import type EmergencyService from './index.ts';
import type { Emergency, EmergencyLocation, EmergencyType } from './records.ts';
import { refusalOf } from './refusal.ts';

export { default as Deliveries } from './deliveries.ts';

/**
 * Whether an emergency was raised or ended although the request for this has failed. "offline" means that the device
 * had no network when the client sent the request.
 */
type Fate = 'offline' | Awaited<ReturnType<typeof findOut>>;

async function fateOf(
  service: EmergencyService,
  error: unknown,
  wasOnline: boolean,
  isDone: () => boolean,
): Promise<Fate> {
  if (!wasOnline) return 'offline';
  return findOut({
    ask: () => service.refreshEmergencies({ isRepeated: true }),
    isDone,
    mayComeLate: isUnanswered(error),
  });
}

/**
 * Reads an emergency from the backend's list. This replaces the answer to the request that raised or ended the
 * emergency, when that answer was lost.
 */
function readListed({ emergencies, session }: EmergencyService, id?: string): RaisedEmergency | null {
  const listed = emergencies.find((one) => one.id === id);
  const result = raisedEmergencyP(session.read('cache')?.emergencies?.find((raw) => String(raw.id) === id));
  return listed && result.success ? { ...result.value, is_display_alert: listed.is_display_alert } : null;
}

/** An overloaded backend may carry out an order this long after the client has stopped waiting for the answer. */
const LATE_MS = 120_000;
const LATE_PAUSE_MS = 5000;

/**
 * Looks out for an emergency that the backend raises or ends after the user was told that the outcome isn't known. Only
 * this client can tell the displays then. `find` returns the emergency as soon as the list shows the outcome.
 */
async function lookOut(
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

// An alarm is urgent. It waits no longer than this for the list, which shows whether an earlier order was carried out, and
// for the end of other emergencies.
const LOOK_MS = 1000;
const ENDING_MS = 5000;

const keyOf = (type: EmergencyType, location: EmergencyLocation) =>
  [type.id, location.type, 'id' in location && location.id].join();

/**
 * Finds the emergency that the user has ordered before without an answer, if the backend has raised it since.
 * `isRunning` is false if nobody can tell whether it still goes on, because the list didn't come.
 */
async function findEarlier(service: EmergencyService, type: EmergencyType, location: EmergencyLocation) {
  if (!service.findUnanswered) return {};
  const isRunning = await inTime(service.refreshEmergencies(), LOOK_MS).catch(() => false);
  const earlier = service.findUnanswered(type, location);
  service.findUnanswered = undefined;
  return { earlier, isRunning };
}

/** The emergencies that the backend has confirmed to this client. None of them belongs to an unanswered order. */
const confirmed = new Set<string>();

function confirm(emergency: RaisedEmergency | null) {
  if (emergency) confirmed.add(emergency.id);
  return emergency;
}

/**
 * Ends the emergencies in `conflicts`, and then raises a new one. Resolves with null when it wasn't raised, or when
 * nobody can tell.
 */
export async function raise(
  service: EmergencyService,
  type: EmergencyType,
  location: EmergencyLocation,
  conflicts: Pick<Emergency, 'id'>[],
) {
  const { earlier, isRunning } = await findEarlier(service, type, location);
  const others = conflicts.filter(({ id }) => id !== earlier?.id);
  await atMost(Promise.all(others.map((conflict) => service.cancel(conflict, false))), ENDING_MS);
  // A second emergency would alarm everybody twice. But if the first one may have ended, raise another.
  if (earlier && isRunning) return confirm(readListed(service, earlier.id));

  const { cloud, currentUser, logger, network, socket } = service;
  const room_group_id = location.type === 'location' ? location.id : undefined;
  const room_id = location.type === 'room' ? location.id : undefined;
  logger.info('an emergency has been triggered', { place: location.type, room_group_id, room_id, type: type.name });

  const { partyKey } = currentUser;
  const wasOnline = network.isOnline;
  const before = new Set(service.emergencies.map(({ id }) => id));
  // Combined rooms may have no box of their own.
  const box_id = room_id && socket.room?.box_id;
  const isHere = (one: Emergency) =>
    room_id ? !box_id || one.box_ids === box_id : one.room_group_id === (room_group_id ?? null);
  const isNew = (one: Emergency) =>
    isHere(one) &&
    !before.has(one.id) &&
    !confirmed.has(one.id) &&
    one.emergency_type_id === type.id &&
    service.isMine(one);
  const findNew = () => service.activeEmergencies.find(isNew);
  try {
    return confirm((await cloud.createEmergency(type.id, room_group_id, room_id)).emergency);
  } catch (error) {
    logger.error('could not trigger an emergency', { error });
    const isUndone = isSurelyUndone(error);
    // The emergencies that made way for this one have ended all the same, and must leave the screen.
    if (isUndone) void service.refreshEmergencies();
    const fate = isUndone ? 'not done' : await fateOf(service, error, wasOnline, () => Boolean(findNew()));
    if (partyKey !== currentUser.partyKey) return null;
    if (fate === 'done') return confirm(readListed(service, findNew()?.id));
    const notice = warn(service, fate, whyNotRaised(service, error, fate, type));
    if (fate === 'unknown') {
      const key = keyOf(type, location);
      // Later, the same order means another emergency: the first one may have been a drill.
      const end = performance.now() + LATE_MS;
      service.findUnanswered = (...order) =>
        keyOf(...order) === key && performance.now() < end ? findNew() : undefined;
      void lookOut(service, notice, false, () => readListed(service, findNew()?.id));
    }
    return null;
  }
}

/**
 * Ends an emergency. Resolves with its record, or with null if the client has none. Resolves with false when the
 * emergency goes on, or when nobody can tell.
 */
export async function end(service: EmergencyService, id: string) {
  const { cloud, currentUser, logger, network } = service;
  const { partyKey } = currentUser;
  const wasOnline = network.isOnline;
  const listed = readListed(service, id);
  try {
    return (await cloud.cancelEmergency(id)).emergency;
  } catch (error) {
    logger.error('could not cancel an emergency', { error, id });
    const hasEnded = () => !service.activeEmergencies.some((one) => one.id === id);
    // After the answer 404, find out what has happened: the emergency may have ended already.
    const isUndone = isSurelyUndone(error) && !isNotFound(error);
    const fate = isUndone ? 'not done' : await fateOf(service, error, wasOnline, hasEnded);
    if (fate === 'done') return listed;
    if (partyKey !== currentUser.partyKey) return false;
    const notice = warn(service, fate, whyNotEnded(service, error, fate));
    if (fate === 'unknown') void lookOut(service, notice, true, () => (hasEnded() ? listed : null));
    return false;
  }
}

/** Shows a warning. If nobody can tell the outcome yet, the warning stays on the screen until the user closes it. */
const warn = ({ notifications }: EmergencyService, fate: Fate, text: string) =>
  notifications.showWarning(text, [], { stays: fate === 'unknown' });

function whyNotRaised({ intl }: EmergencyService, error: unknown, fate: Fate, { name: emergencyType }: EmergencyType) {
  const { place: room, reason: base } = refusalOf(error);
  if (room) return intl.t('service_emergency.location_error_notification_icu', { room });
  if (base) return intl.t('service_emergency.place_error_notification_icu', { base });
  if (fate === 'offline')
    return intl.t('service_emergency.offline_no_emergency_error_notification_icu', { emergencyType });
  if (fate === 'unknown') return intl.t('service_emergency.unknown_outcome_icu', { isCancelled: false });
  return intl.t('service_emergency.generic_error_notification');
}

function whyNotEnded({ intl }: EmergencyService, error: unknown, fate: Fate) {
  if (fate === 'offline') return intl.t('service_emergency.offline_emergency_not_canceled_error_notification');
  if (fate === 'unknown') return intl.t('service_emergency.unknown_outcome_icu', { isCancelled: true });
  const text = intl.t('service_emergency.error_emergency_not_canceled_error_notification');
  return [text, refusalOf(error).reason].filter(Boolean).join(' ');
}
