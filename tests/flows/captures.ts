import type { Page } from '@playwright/test';

/** Counts what this page captures from now on. */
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
