import { run } from '@ember/runloop';

export function setIntervalInRunLoop(callback: () => void, period: number) {
  return window.setInterval(() => run(callback), period);
}
