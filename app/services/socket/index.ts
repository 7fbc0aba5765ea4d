import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import type Room from '../../models/room.ts';

/** The link to a room. */
export default class SocketService extends DuruService {
  @tracked room: Room | null = null;

  isConnected = false;
  has1080pWebRTCFeature = false;
  hasHighResStreamingFeature = false;
  hasLocalVideoWebsocketsFeature = false;
  hasPlayContentFeature = false;
  hasStreamSourceFeature = false;
  hasWebRTCFeature = false;

  reflectClientIp(_boxAddresses: string[]): Promise<string | undefined> {
    return Promise.resolve(undefined);
  }
}
