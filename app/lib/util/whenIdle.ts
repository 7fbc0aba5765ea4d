/** Not every browser tells when it is idle. */
export const whenIdle = 'requestIdleCallback' in window ? requestIdleCallback : setTimeout;
