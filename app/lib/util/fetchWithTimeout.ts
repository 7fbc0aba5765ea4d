import { cancel, later } from '@ember/runloop';

/** Limits the time until the answer begins; reading its body may take as long as it takes. */
export async function fetchWithTimeout(url: string, options: RequestInit, timeout?: number) {
  const controller = new AbortController();
  const timer = typeof timeout === 'number' ? later(() => controller.abort(), timeout) : undefined;
  try {
    return await fetch(url, { ...options, signal: controller.signal });
  } finally {
    cancel(timer);
  }
}
