import type AppletContainer from '../index.gts';
import { timerStatus } from '../state.ts';
import type { SomeHandlers } from './handler.ts';

/** The page gets the timer as it is then. What the box makes of it follows with the box's next report. */
const steer = <Payload>(change: (container: AppletContainer, payload: Payload) => Promise<unknown>) => ({
  answer: 'timer-status-changed' as const,
  run: async (container: AppletContainer, payload: Payload) => {
    await change(container, payload);
    return timerStatus(container);
  },
});

/** The countdown beside what is shared. */
export default {
  'toggle-client-timer-controls': { run: ({ timer }) => timer.toggleTimerVisible() },
  'get-client-timer-status': { answer: 'timer-status-changed', run: timerStatus },
  'start-timer': steer(({ timer }) => (timer.paused ? timer.unpauseTimer() : timer.startTimer())),
  'pause-timer': steer(({ timer }) => timer.pauseTimer()),
  'stop-timer': steer(({ timer }) => timer.reset()),
  'show-timer': steer(async ({ socket, timer }) => {
    await socket.showTimer();
    timer.showTimer = true;
  }),
  'hide-timer': steer(async ({ socket, timer }) => {
    await socket.hideTimer();
    timer.showTimer = false;
  }),
  'adjust-timer': steer(({ socket }, { ms }) => socket.adjustTimer(ms)),
  'set-timer-position': steer(({ socket }, { position }) => socket.adjustTimerPosition(position)),
} satisfies SomeHandlers;
