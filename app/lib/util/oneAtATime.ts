/**
 * Returns a function that runs the task, but never twice at the same time. If it is called while the task runs, the
 * task runs once more afterwards, however many calls there were.
 */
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
