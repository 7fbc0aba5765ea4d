/**
 * Notices that the computer has slept. No timer runs during a sleep, so the time between two runs of a timer shows it.
 */
import { uptime } from './system.ts';

const LOOK_EVERY_S = 5;
/** A longer time than this between two runs of the timer means that the computer has slept. */
const LONGEST_PAUSE_S = 30;

/** Calls `woken` each time the computer has slept and is awake again. Returns a function that ends this. */
export function watchSleep(woken: () => void) {
  let last = uptime();
  const timer = setInterval(() => {
    const now = uptime();
    if (now - last > LONGEST_PAUSE_S) woken();
    last = now;
  }, LOOK_EVERY_S * 1000);
  return () => clearInterval(timer);
}
