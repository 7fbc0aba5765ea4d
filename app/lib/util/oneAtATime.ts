/** Whoever asks during a run gets the next one, and all of them the same. */
export function oneAtATime(task: () => Promise<unknown>) {
  let running: Promise<unknown> | undefined;
  let next: Promise<unknown> | undefined;

  function runAgain() {
    next = undefined;
    return run();
  }

  function run(): Promise<unknown> {
    if (running) return (next ??= running.then(runAgain, runAgain));
    return (running = task().finally(() => (running = undefined)));
  }
  return run;
}
