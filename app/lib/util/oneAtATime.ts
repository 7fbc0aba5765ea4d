/** Runs a task that never fails. Whoever asks during a run gets the next one, and all of them the same. */
export function oneAtATime(task: () => Promise<unknown>) {
  let running: Promise<unknown> | undefined;
  let next: Promise<unknown> | undefined;

  return function run(): Promise<unknown> {
    if (running) {
      return (next ??= running.then(() => {
        next = undefined;
        return run();
      }));
    }
    return (running = task().then(() => (running = undefined)));
  };
}
