import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import type Emergency from '../../models/emergency.ts';

/** The alarms of the organisation. */
export default class EmergencyService extends DuruService {
  @tracked emergencies: Emergency[] = [];

  /** One of them is meant for everybody. */
  get wholeOrgEmergency() {
    return this.emergencies.some((emergency) => !emergency.room_group_id);
  }

  refreshEmergencies() {
    return Promise.resolve();
  }
}
