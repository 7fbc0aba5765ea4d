import { later } from '@ember/runloop';

export function sleep(milliseconds: number) {
  return new Promise<void>((resolve) => void later(() => resolve(), milliseconds));
}
