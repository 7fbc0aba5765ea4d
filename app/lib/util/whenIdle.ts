/** Some browsers have no `requestIdleCallback`. */
export const whenIdle = 'requestIdleCallback' in window ? requestIdleCallback : setTimeout;
