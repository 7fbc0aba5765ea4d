/**
 * Runs a function when the browser has nothing else to do. Some browsers lack `requestIdleCallback`, so there the
 * function runs after a short timer.
 */
export const whenIdle = 'requestIdleCallback' in window ? requestIdleCallback : setTimeout;
