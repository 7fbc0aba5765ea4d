import { atMost } from '../../lib/util/inTime.ts';
import { isNotFound, isSurelyUndone, isUnanswered } from '../cloud/failure.ts';
import { findOut, lookOut, readListed } from './find-out.ts';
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

/** An alarm is urgent. It waits no longer than this for the end of other emergencies. */
const ENDING_MS = 5000;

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
  const { cloud, currentUser, logger, network, unanswered } = service;
  await atMost(Promise.all(conflicts.map((conflict) => service.cancel(conflict, false))), ENDING_MS);
  // A second emergency would alarm everybody twice.
  const earlier = await unanswered.findRunning(type, location);
  if (earlier) return readListed(service, earlier.id);

  const room_group_id = location.type === 'location' ? location.id : undefined;
  const room_id = location.type === 'room' ? location.id : undefined;
  logger.info('an emergency has been triggered', { place: location.type, room_group_id, room_id, type: type.name });

  const isSameParty = currentUser.watchParty();
  const wasOnline = network.isOnline;
  const order = unanswered.begin(type, location);
  const read = () => readListed(service, order.find()?.id);
  try {
    return (await cloud.createEmergency(type.id, room_group_id, room_id)).emergency;
  } catch (error) {
    logger.error('could not trigger an emergency', { error });
    const isUndone = isSurelyUndone(error);
    // The emergencies that made way for this one have ended all the same, and must leave the screen.
    if (isUndone) void service.refreshEmergencies();
    const fate = isUndone ? 'not done' : await fateOf(service, error, wasOnline, () => Boolean(order.find()));
    if (!isSameParty()) return null;
    if (fate === 'done') return read();
    const notice = warn(service, fate, whyNotRaised(service, error, fate, type));
    if (fate === 'unknown') {
      order.giveUp(notice);
      void lookOut(service, notice, false, read);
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
  const isSameParty = currentUser.watchParty();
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
    if (!isSameParty()) return false;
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
