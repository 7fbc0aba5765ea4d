import type AppletContainer from '../index.gts';
import { timerStatus } from '../state.ts';
import type { SomeHandlers } from './handler.ts';

/**
 * Creates the handler of a request that changes the timer. The page gets the timer's state right after the change.
 * Later changes by the box follow with the box's next report.
 */
const steer = <Payload>(change: (container: AppletContainer, payload: Payload) => Promise<unknown>) => ({
  answer: 'timer-status-changed' as const,
  run: async (container: AppletContainer, payload: Payload) => {
    await change(container, payload);
    return timerStatus(container);
  },
});

/** An applet's requests about the countdown that shows beside the shared content. */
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
