/**
 * Calls `run` when the page has been visible for `delay` ms in total. Time in which the user looks at another tab
 * doesn't count. Returns a function that cancels the call.
 */
export function afterVisibleTime(delay: number, run: () => void) {
  let left = delay;
  let begin = 0;
  let timer: number | undefined;
  const follow = () => {
    window.clearTimeout(timer);
    if (document.visibilityState === 'visible') {
      begin = performance.now();
      timer = window.setTimeout(run, left);
    } else if (begin > 0) {
      left -= performance.now() - begin;
    }
  };
  follow();
  document.addEventListener('visibilitychange', follow);
  return () => {
    window.clearTimeout(timer);
    document.removeEventListener('visibilitychange', follow);
  };
}
