import DuruService from '../../lib/bases/duru-service.ts';
import type { StreamingMethod } from '../../lib/enums/index.ts';

/** What this client shares with a room. */
export default class StreamService extends DuruService {
  streamingMethod: StreamingMethod = 'webrtc';
}
