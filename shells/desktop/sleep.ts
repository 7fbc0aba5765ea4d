/** Notices that the computer has slept. Nobody tells a program so, but no timer runs meanwhile, on any system. */
import { uptime } from './system.ts';

/** In seconds. */
const LOOK_EVERY = 5;
/** Busy computers keep a timer waiting, too, but not for this long. In seconds. */
const LONGEST_PAUSE = 30;

/** Returns what ends the watch. */
export function watchSleep(woken: () => void) {
  let last = uptime();
  const timer = setInterval(() => {
    const now = uptime();
    if (now - last > LONGEST_PAUSE) woken();
    last = now;
  }, LOOK_EVERY * 1000);
  return () => clearInterval(timer);
}
