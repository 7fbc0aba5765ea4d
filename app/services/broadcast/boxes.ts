import { VideoAnnouncementBusyTypes, type VideoAnnouncementBusyType } from '../../lib/enums/index.ts';

/** A box that is to play a live announcement, as the backend lists it. */
export interface DestinationBox {
  id: string;
  /** Is true for a box behind the backend's relay. Older boxes are reached at their IP address. */
  containerised?: boolean;
  ip_address?: string | null;
  room_id?: string;
}

const IDLE_REASONS = ['connect_error', 'disconnect', 'error', 'stop', 'timeout'] as const;
type IdleReason = (typeof IDLE_REASONS)[number];
/**
 * The reason for which a box doesn't play the announcement, or no longer plays it. Newer boxes may have reasons of
 * their own.
 */
export type EndReason = IdleReason | VideoAnnouncementBusyType | (string & {});

/** Controls the player of one box. */
export interface BoxAnnouncementHandle {
  /** Resolves when the box has accepted the announcement. */
  connect: () => Promise<unknown>;
  /** Resolves when the box's player is ready. */
  start: () => Promise<unknown>;
  stop: () => void;
}

export interface BoxBroadcastState {
  announcement: BoxAnnouncementHandle | null;
  box: DestinationBox;
  status: 'idle' | 'starting' | 'started' | 'fail';
  /** Why the box doesn't play, such as a lost connection. For a refusal, see `fail_reason`. */
  idle_reason: IdleReason | null;
  idle_timestamp: number | null;
  /** Why the box has refused the announcement. Is null again as soon as the box plays. */
  fail_reason: VideoAnnouncementBusyType | null;
  fail_timestamp: number | null;
}

const NO_REASONS = { idle_reason: null, idle_timestamp: null, fail_reason: null, fail_timestamp: null } as const;

export const stateOf = (box: DestinationBox): BoxBroadcastState => ({
  announcement: null,
  box,
  status: 'idle',
  ...NO_REASONS,
});

export const isDown = ({ status }: BoxBroadcastState) => status === 'idle' || status === 'fail';

export const areMost = (some: BoxBroadcastState[], all: BoxBroadcastState[]) => some.length > all.length / 2;

/**
 * Notes that a box plays the announcement. Returns true if at least half of all boxes play it now, but fewer did
 * before. The announcement then counts as running.
 */
export function noteStart(state: BoxBroadcastState, all: BoxBroadcastState[]) {
  const countBefore = all.filter(({ status }) => status === 'started').length;
  Object.assign(state, { status: 'started', ...NO_REASONS });
  return countBefore < all.length / 2 && countBefore + 1 >= all.length / 2;
}

/**
 * Notes why a box doesn't play. If the box has refused the announcement before, a reason such as a lost connection is
 * ignored, because the refusal says more. The result is false then.
 */
export function noteEnd(state: BoxBroadcastState, reason: EndReason) {
  const now = Date.now();
  const idle_reason = IDLE_REASONS.find((known) => known === reason);
  if (idle_reason) {
    if (state.fail_reason) return false;
    Object.assign(state, { status: 'idle', idle_reason, idle_timestamp: now });
    return true;
  }
  const { ANOTHER_ANNOUNCEMENT, EMERGENCY, UNKNOWN } = VideoAnnouncementBusyTypes;
  const busy = [ANOTHER_ANNOUNCEMENT, EMERGENCY].find((known) => known === reason);
  Object.assign(state, { status: 'fail', fail_reason: busy ?? UNKNOWN, fail_timestamp: now });
  if (busy) Object.assign(state, { idle_reason: null, idle_timestamp: null });
  return true;
}

/** Counts how many boxes are available for the announcement, and how many aren't. */
export function statusOf(states: BoxBroadcastState[]) {
  const count = (test: (state: BoxBroadcastState) => boolean) => states.filter(test).length;
  const numBoxes = states.length;
  const numAvailableBoxes = count(({ fail_reason, idle_reason }) => !fail_reason && !idle_reason);
  const numBusyBoxesAnnouncement = count(({ fail_reason }) => fail_reason === 'busy_another_announcement');
  const numBusyBoxesEmergency = count(({ fail_reason }) => fail_reason === 'busy_emergency');
  return {
    numBoxes,
    numAvailableBoxes,
    numBusyBoxesAnnouncement,
    numBusyBoxesEmergency,
    numBusyBoxes: numBusyBoxesAnnouncement + numBusyBoxesEmergency,
    numErrorBoxes: numBoxes - numAvailableBoxes,
  };
}

export type BroadcastStatus = ReturnType<typeof statusOf>;
