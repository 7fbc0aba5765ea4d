import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import type Emergency from '../../models/emergency.ts';
import type SocketService from '../socket/index.ts';
import type StreamService from '../stream/index.ts';

/** The alarms of the organisation. */
export default class EmergencyService extends DuruService {
  @service declare socket: SocketService;
  @service declare stream: StreamService;

  @tracked emergencies: Emergency[] = [];

  /** One of them is meant for everybody. */
  get wholeOrgEmergency() {
    return this.emergencies.some((emergency) => !emergency.room_group_id);
  }

  refreshEmergencies() {
    return Promise.resolve();
  }

  /** An alarm needs the whole room: nothing else is shown, and nobody keeps control. */
  stopRoomStreams() {
    this.stream.stopSharing();
    const { displayList, isConnected } = this.socket;
    const screens = (displayList ?? []).flatMap((display) => display.screens);
    if (!isConnected || screens.length === 0) return;
    const requests = [this.socket.revokeControl(screens), this.socket.displayNoneWithoutRevoking(screens)];
    Promise.all(requests).catch((error: unknown) => this.logger.warn('failed to stop room streams', { error }));
  }
}
