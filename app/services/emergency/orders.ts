import { atMost, inTime } from '../../lib/util/inTime.ts';
import { isRefusedForGood, isUnanswered } from '../cloud/failure.ts';
import type EmergencyService from './index.ts';
import type { Emergency, EmergencyLocation, EmergencyType } from './records.ts';
import { refusalOf } from './refusal.ts';

/** An alarm is urgent. It waits no longer than this for the end of other emergencies. */
const ENDING_MS = 5000;
/** If the end of an emergency got no answer, the user waits no longer than this for the list, which tells the outcome. */
const LIST_TIMEOUT_MS = 5000;

/**
 * Ends the emergencies in `conflicts`, then raises a new one and tells its displays. Resolves with null when it wasn't
 * raised, or when nobody can tell.
 */
export async function raise(
  service: EmergencyService,
  type: EmergencyType,
  location: EmergencyLocation,
  conflicts: Pick<Emergency, 'id'>[],
) {
  const { cloud, intl, logger, network, notifications } = service;
  await atMost(Promise.all(conflicts.map((conflict) => service.cancel(conflict, false))), ENDING_MS);

  const room_group_id = location.type === 'location' ? location.id : undefined;
  const room_id = location.type === 'room' ? location.id : undefined;
  logger.info('an emergency has been triggered', { place: location.type, room_group_id, room_id, type: type.name });
  const wasOnline = network.isOnline;
  try {
    const { emergency } = await cloud.createEmergency(type.id, room_group_id, room_id);
    if (type.deliver_to_displays) void service.floodEmergency(emergency, false);
    return emergency;
  } catch (error) {
    logger.error('could not trigger an emergency', { error });
    // The emergencies in `conflicts` have ended all the same. And if only the answer was lost, the list has the new one.
    void service.refreshEmergencies();
    const { place: room, reason: base } = refusalOf(error);
    if (room) notifications.showWarning(intl.t('service_emergency.location_error_notification_icu', { room }));
    else if (base) notifications.showWarning(intl.t('service_emergency.place_error_notification_icu', { base }));
    else if (!isUnanswered(error)) notifications.showWarning(intl.t('service_emergency.generic_error_notification'));
    else if (wasOnline) warnOfDoubt(service, false);
    else {
      const text = 'service_emergency.offline_no_emergency_error_notification_icu';
      notifications.showWarning(intl.t(text, { emergencyType: type.name }));
    }
    return null;
  }
}

/** Ends an emergency, and tells its displays. Resolves with false when it goes on, or when nobody can tell. */
export async function end(service: EmergencyService, id: string) {
  const { cloud, intl, logger, network, notifications } = service;
  const wasOnline = network.isOnline;
  try {
    const { emergency } = await cloud.cancelEmergency(id);
    void service.floodEmergency(emergency, true);
    return true;
  } catch (error) {
    logger.error('could not cancel an emergency', { error, id });
    // The answer may have been lost, or the emergency has already ended.
    if (!isRefusedForGood(error) && (await isOver(service, id))) {
      const raised = service.deliveries.find(id);
      if (raised) void service.floodEmergency(raised, true);
      return true;
    }
    if (!isUnanswered(error)) {
      const text = intl.t('service_emergency.error_emergency_not_canceled_error_notification');
      notifications.showWarning([text, refusalOf(error).reason].filter(Boolean).join(' '));
    } else if (wasOnline) warnOfDoubt(service, true);
    else notifications.showWarning(intl.t('service_emergency.offline_emergency_not_canceled_error_notification'));
    return false;
  }
}

async function isOver(service: EmergencyService, id: string) {
  const hasCome = await inTime(service.refreshEmergencies(), LIST_TIMEOUT_MS).catch(() => false);
  return hasCome && !service.activeEmergencies.some((one) => one.id === id);
}

/** No answer has come, but the backend may have carried out the order. This warning stays until the user closes it. */
const warnOfDoubt = ({ intl, notifications }: EmergencyService, isCancelled: boolean) =>
  notifications.showWarning(intl.t('service_emergency.unknown_outcome_icu', { isCancelled }), [], { stays: true });
