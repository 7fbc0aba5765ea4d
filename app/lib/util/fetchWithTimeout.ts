import { cancel, later } from '@ember/runloop';

/** Fails when the answer hasn't begun after `timeout` ms. Reading the answer's body may take longer. */
export async function fetchWithTimeout(url: string, options: RequestInit, timeout?: number) {
  const controller = new AbortController();
  const timer = typeof timeout === 'number' ? later(() => controller.abort(), timeout) : undefined;
  try {
    return await fetch(url, { ...options, signal: controller.signal });
  } finally {
    cancel(timer);
  }
}
