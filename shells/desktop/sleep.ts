/**
 * Notices that the computer has slept. The system doesn't tell, but no timer runs during a sleep, so the gap shows it.
 */
import { uptime } from './system.ts';

/** How often the timer runs. */
const LOOK_EVERY_S = 5;
/** A busy computer delays a timer, too, but not for this long. */
const LONGEST_PAUSE_S = 30;

/** Returns a function that ends the watch. */
export function watchSleep(woken: () => void) {
  let last = uptime();
  const timer = setInterval(() => {
    const now = uptime();
    if (now - last > LONGEST_PAUSE_S) woken();
    last = now;
  }, LOOK_EVERY_S * 1000);
  return () => clearInterval(timer);
}
