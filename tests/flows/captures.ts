import type { Page } from '@playwright/test';

/** Watches what this page captures from now on. Resolves with a function that counts the tracks which still run. */
export async function watchCaptures(page: Page) {
  await page.evaluate(() => {
    const tracks: MediaStreamTrack[] = [];
    Object.assign(window, { captured: () => tracks.filter(({ readyState }) => readyState === 'live').length });
    const media = navigator.mediaDevices;
    for (const name of ['getDisplayMedia', 'getUserMedia'] as const) {
      const capture = media[name].bind(media);
      media[name] = async (wishes) => {
        const stream = await capture(wishes);
        tracks.push(...stream.getTracks());
        return stream;
      };
    }
  });
  return () => page.evaluate(() => (window as unknown as { captured: () => number }).captured());
}

/**
 * Resolves with a function that loses the latest connection of this page at once. A browser would need 15 s to notice.
 */
export async function watchConnections(page: Page) {
  await page.evaluate(() => {
    const peers: RTCPeerConnection[] = [];
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration);
        peers.push(this);
      }
    };
    const lose = () => {
      const latest = peers.at(-1);
      if (!latest) throw new Error('This page has no connection.');
      Object.defineProperty(latest, 'connectionState', { value: 'failed' });
      latest.dispatchEvent(new Event('connectionstatechange'));
    };
    Object.assign(window, { lose });
  });
  return () => page.evaluate(() => (window as unknown as { lose: () => void }).lose());
}
