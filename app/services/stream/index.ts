import DuruService from '../../lib/bases/duru-service.ts';
import type { ClientConfiguration } from '../session/data.ts';

/** What this client shares with a room. */
export default class StreamService extends DuruService {
  streamingMethod: NonNullable<ClientConfiguration['streaming_method']> = 'webrtc';
}
