import { tracked } from '@glimmer/tracking';
import { uuid } from '../../../../lib/util/uuid.ts';

/** How far an announcement is. Only while it is live can anybody see or hear the user. */
type Phase =
  /** The client asks the boxes to play it. */
  | 'starting'
  /** The boxes play it, but dark and mute: the user still reads that it starts. */
  | 'ready'
  | 'live'
  /** It was ended. The boxes still play it for a moment, dark and mute again. */
  | 'ending'
  /** The boxes no longer play it. The client still closes its connections and tells the backend. */
  | 'over';

/** One announcement, from the press on the start button until all of it has ended. */
export default class Run {
  @tracked phase: Phase = 'starting';
  groupId = '';
  sessionId = uuid();
  /** Resolves with the backend's record of the announcement. The announcement also goes on without a record. */
  record?: Promise<{ id: string }>;

  get isPlaying() {
    return this.phase !== 'starting' && this.phase !== 'over';
  }

  /** Whether a banner tells the user that they are live. */
  get hasBanner() {
    return this.phase === 'live' || this.phase === 'ending';
  }

  get wasEnded() {
    return this.phase === 'ending' || this.phase === 'over';
  }

  /** Ends the announcement. If the boxes don't play it yet, it is over at once. */
  end() {
    this.phase = this.isPlaying ? 'ending' : 'over';
  }
}
