import type { Page } from '@playwright/test';

export type Scene = 'text' | 'film';

/** The whole picture, and the part of it in which the text is compared with the original. */
export const SIZE = { height: 1080, width: 1920 };
export const CROP = { height: 160, left: 300, top: 400, width: 400 };

/** The first row of each picture says when it was drawn, in large black and white fields that every encoder keeps. */
export const MARK = { bits: 24, height: 40, width: 80 };

/** The text changes at each full period of the clock, so all pages are measured with the same changes. */
export const CHANGE_EVERY_MS = 4000;

/** A page of text that was shown: when it was drawn, and the brightness of each pixel of `CROP`. */
export interface Text {
  drawnAt: number;
  pixels: Buffer;
}

/**
 * Gives the page a screen to share: small text that changes now and then, or the film at this address. Returns a
 * function that reads all texts that were shown. Without a graphics card, the browser captures a real screen only a few
 * times a second.
 */
export async function prepareScreen(page: Page, scene: Scene, film: string) {
  await page.addInitScript(
    ({ crop, every, film, mark, scene, size }) => {
      const canvas = Object.assign(document.createElement('canvas'), size);
      const context = canvas.getContext('2d');
      if (!context) throw new Error('no 2D context');
      const texts: [drawnAt: number, pixels: string][] = [];
      Object.assign(window, { texts });

      const sign = (now: number) => {
        for (let bit = 0; bit < mark.bits; bit += 1) {
          context.fillStyle = Math.floor(now / 2 ** bit) % 2 === 1 ? 'black' : 'white';
          context.fillRect(bit * mark.width, 0, mark.width, mark.height);
        }
      };
      const word = () =>
        Math.random()
          .toString(36)
          .slice(2, 4 + Math.random() * 7);
      const write = () => {
        const now = Date.now();
        context.fillStyle = 'white';
        context.fillRect(0, 0, size.width, size.height);
        context.fillStyle = 'black';
        context.font = '16px sans-serif';
        for (let y = 70; y < size.height; y += 22) {
          context.fillText(Array.from({ length: 32 }, word).join(' '), 40, y, size.width - 80);
        }
        sign(now);
        const { data } = context.getImageData(crop.left, crop.top, crop.width, crop.height);
        const light = Array.from({ length: data.length / 4 }, (_, index) => String.fromCharCode(data[4 * index] ?? 0));
        texts.push([now, btoa(light.join(''))]);
        setTimeout(write, (Math.round(now / every) + 1) * every - Date.now());
      };
      const play = async () => {
        const video = Object.assign(document.createElement('video'), { loop: true, muted: true, src: film });
        await video.play();
        const draw = () => {
          context.drawImage(video, 0, 0, size.width, size.height);
          sign(Date.now());
          requestAnimationFrame(draw);
        };
        draw();
      };
      navigator.mediaDevices.getDisplayMedia = async () => {
        await { film: play, text: write }[scene]();
        const capture = canvas.captureStream(30);
        // Browsers treat a canvas as a camera, unless it has this hint, and a captured screen as if it had it.
        for (const track of capture.getVideoTracks()) track.contentHint = 'detail';
        return capture;
      };
    },
    { crop: CROP, every: CHANGE_EVERY_MS, film, mark: MARK, scene, size: SIZE },
  );
  return async (): Promise<Text[]> => {
    const texts = await page.evaluate(() => (window as unknown as { texts: [number, string][] }).texts);
    return texts.map(([drawnAt, pixels]) => ({ drawnAt, pixels: Buffer.from(pixels, 'base64') }));
  };
}
