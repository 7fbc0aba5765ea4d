import type AppletContainer from '../index.gts';
import { timerStatus } from '../state.ts';
import type { SomeHandlers } from './handler.ts';

/** Makes the handler of a request that changes the timer. The page gets the timer's state as this client knows it. */
const steer = <Payload>(change: (container: AppletContainer, payload: Payload) => Promise<unknown>) => ({
  answer: 'timer-status-changed' as const,
  run: async (container: AppletContainer, payload: Payload) => {
    await change(container, payload);
    return timerStatus(container);
  },
});

/** Handles an applet's requests about the room's timer. */
export default {
  'toggle-client-timer-controls': {
    run: (container) => {
      container.usesTimer = true;
      return container.timer.toggleTimerVisible();
    },
  },
  'get-client-timer-status': { answer: 'timer-status-changed', run: timerStatus },
  'start-timer': steer((container) => {
    container.usesTimer = true;
    return container.timer.startTimer();
  }),
  'pause-timer': steer(({ timer }) => timer.pauseTimer()),
  'stop-timer': steer(({ timer }) => timer.reset()),
  'show-timer': steer(async (container) => {
    const { socket, timer } = container;
    container.usesTimer = true;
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
