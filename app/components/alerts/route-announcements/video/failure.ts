import type { BroadcastStatus } from '../../../../services/broadcast/boxes.ts';
import type IntlService from '../../../../services/intl/index.ts';

/** Returns the text that tells the user why the announcement has failed. */
export function explainFailure(status: BroadcastStatus | null, t: IntlService['t']) {
  if (!status?.numErrorBoxes) return t('route_announcements_video.announcement_generic_error');
  const { numBusyBoxes, numBusyBoxesAnnouncement, numBusyBoxesEmergency, numErrorBoxes } = status;
  if (numErrorBoxes === numBusyBoxes) {
    if (numBusyBoxesAnnouncement === numBusyBoxes)
      return t('route_announcements_video.announcement_conflict_error_icu', { ...status });
    if (numBusyBoxesEmergency === numBusyBoxes)
      return t('route_announcements_video.announcement_emergency_conflict_error_icu', { ...status });
  }
  return t('route_announcements_video.announcement_mixed_error_icu', { ...status });
}
