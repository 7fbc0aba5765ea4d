import { TimerPhase, TimerPosition } from '../../../lib/enums/index.ts';
import { booleanP, type Validated } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { amountP, fieldsP, maybeP, oneOfP, textP } from '../shapes.ts';

const timerP = fieldsP({
  duration: amountP,
  ownerSessionId: maybeP(textP),
  phase: oneOfP(TimerPhase),
  position: maybeP(oneOfP(TimerPosition)),
  remainingTime: amountP,
  visible: maybeP(booleanP),
});
export type TimerUpdate = Validated<typeof timerP>;

export interface Events {
  timer_update: [TimerUpdate | null];
}

/** The countdown beside what is shared. `TimerService` keeps its state. */
export const state = {
  timer: {
    key: 'timer',
    shape: timerP,
    take: (room: Room, timer: TimerUpdate | null) => room.trigger('timer_update', timer),
  },
};

/** Only this client forgets its timer. The room's goes on: the connection is closed, so no request gets through. */
const forgetTimer = (room: Room) => void room.timer.fullReset().catch(() => {});

export function linkLost(room: Room) {
  if (room.timer.showTimer) forgetTimer(room);
}

export function roomLeft(room: Room) {
  if (room.timer.timing) forgetTimer(room);
}

export const methods = {
  showTimer: (room: Room) => room.request('timer_show'),
  hideTimer: (room: Room) => room.request('timer_hide'),
  startTimer: (room: Room) => room.request('timer_start'),
  pauseTimer: (room: Room) => room.request('timer_pause'),
  resetTimer: (room: Room, duration_ms: number, position: TimerPosition) =>
    room.request('timer_reset', { duration_ms, position }),
  adjustTimer: (room: Room, adjust_ms: number) => room.request('timer_adjust', { adjust_ms }),
  adjustTimerPosition: (room: Room, position: TimerPosition) => room.request('timer_position', { position }),
};
