import type HomeModel from '../../services/cache/home-model.ts';
import Announcements from './announcements.ts';

/** The screen for texts to displays that show an emergency. */
export default class EmergencyAnnouncements extends Announcements {
  async model({ emergency_id }: Record<string, unknown>) {
    const model = this.modelFor('home') as HomeModel;
    const find = () => this.emergency.emergencies.find(({ id }) => id === String(emergency_id));
    // The emergency may have begun after the client loaded its list of emergencies, so load this list again.
    if (!find()) await this.emergency.refreshEmergencies();
    model.emergency = find();
    if (!model.emergency) throw new Error(`emergency not found with ID: ${emergency_id as string}`);
    return model;
  }
}
