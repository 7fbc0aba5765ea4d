import { TimerPhase, TimerPosition } from '../../../lib/enums/index.ts';
import { amountP, booleanP, fieldsP, oneOfP, textP, type Validated } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { maybeP } from '../../../lib/validation/tolerant.ts';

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

/** The countdown that the room's screens show beside their content. `TimerService` keeps its state. */
export const state = {
  timer: {
    key: 'timer',
    shape: timerP,
    take: (socket: SocketService, timer: TimerUpdate | null) => socket.trigger('timer_update', timer),
  },
};

/** The question whether to stop the last shared content is out of date when the link is back. */
export const linkLost = (socket: SocketService) => socket.timer.closeStopSharingModal();

export const roomLeft = (socket: SocketService) => socket.timer.forget();

export const methods = {
  showTimer: (socket: SocketService) => socket.request('timer_show'),
  hideTimer: (socket: SocketService) => socket.request('timer_hide'),
  startTimer: (socket: SocketService) => socket.request('timer_start'),
  pauseTimer: (socket: SocketService) => socket.request('timer_pause'),
  resetTimer: (socket: SocketService, duration_ms: number, position: TimerPosition) =>
    socket.request('timer_reset', { duration_ms, position }),
  adjustTimer: (socket: SocketService, adjust_ms: number) => socket.request('timer_adjust', { adjust_ms }),
  adjustTimerPosition: (socket: SocketService, position: TimerPosition) =>
    socket.request('timer_position', { position }),
};
