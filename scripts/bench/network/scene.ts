import type { Page } from '@playwright/test';

export type Scene = 'text' | 'sheet' | 'film';

/** The whole picture, and the part of it in which the text is compared with the original. */
export const SIZE = { height: 1080, width: 1920 };
export const CROP = { height: 160, left: 300, top: 400, width: 400 };

/** The first row of each picture says when it was drawn, in large black and white fields that every encoder keeps. */
export const MARK = { bits: 24, height: 40, width: 80 };

/** The text changes at each full period of the clock, so all pages are measured with the same changes. */
export const CHANGE_EVERY_MS = 4000;

/** The music begins at each full period of the clock, and pauses after half of it. */
export const BEAT_MS = 2000;

/** A page of text that was shown: when it was drawn, and the brightness of each pixel of `CROP`. */
export interface Text {
  drawnAt: number;
  pixels: Buffer;
}

/**
 * Gives the page a screen to share: small text that changes now and then, a spreadsheet that scrolls half of the time,
 * or the film at this address, with music. Returns a function that reads all texts that stood still. Without a graphics
 * card, the browser captures a real screen only a few times a second.
 */
export async function prepareScreen(page: Page, scene: Scene, film: string) {
  await page.addInitScript(
    ({ beat, crop, every, film, mark, scene, size }) => {
      const canvas = Object.assign(document.createElement('canvas'), size);
      const context = canvas.getContext('2d');
      if (!context) throw new Error('no 2D context');
      const texts: [drawnAt: number, pixels: ImageData][] = [];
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
      const keepText = (now: number) => {
        texts.push([now, context.getImageData(crop.left, crop.top, crop.width, crop.height)]);
      };
      /** Browsers send a screen that stands still again, until it is sharp. They send a canvas only when it is drawn. */
      const resendEvery = 250;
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
        keepText(now);
        const resending = setInterval(sign, resendEvery, now);
        const writeAgain = () => {
          clearInterval(resending);
          write();
        };
        setTimeout(writeAgain, (Math.round(now / every) + 1) * every - Date.now());
      };
      const scroll = () => {
        const table = Object.assign(document.createElement('canvas'), { height: 4 * size.height, width: size.width });
        const cells = table.getContext('2d');
        if (!cells) throw new Error('no 2D context');
        cells.fillStyle = 'white';
        cells.fillRect(0, 0, table.width, table.height);
        cells.fillStyle = 'black';
        cells.font = '16px sans-serif';
        for (let y = 20; y < table.height; y += 24) {
          for (let x = 10; x < table.width; x += 120) cells.fillText((Math.random() * 10_000).toFixed(2), x, y);
          cells.fillRect(0, y + 6, table.width, 1);
        }
        let moved = true;
        let drawnAt = 0;
        let changedAt = 0;
        const draw = () => {
          requestAnimationFrame(draw);
          const now = Date.now();
          const moves = now % every >= every / 2;
          if (now - drawnAt < (moves || moved ? 40 : resendEvery)) return;
          drawnAt = now;
          if (moves || moved) changedAt = now;
          const time = (Math.floor(now / every) * every) / 2 + Math.max(0, (now % every) - every / 2);
          context.drawImage(table, 0, -((0.4 * time) % (table.height - size.height)));
          sign(changedAt);
          if (moved && !moves) keepText(now);
          moved = moves;
        };
        draw();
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
      const playMusic = () => {
        const audio = new AudioContext();
        const sound = new MediaStreamAudioDestinationNode(audio);
        const begin = () => {
          const pause = beat - (Date.now() % beat);
          const tone = new OscillatorNode(audio, { type: 'sawtooth' });
          tone.connect(sound);
          tone.start(audio.currentTime + pause / 1000);
          tone.stop(audio.currentTime + (pause + beat / 2) / 1000);
          setTimeout(begin, pause + beat / 4);
        };
        begin();
        return sound.stream.getTracks();
      };
      navigator.mediaDevices.getDisplayMedia = async () => {
        await { film: play, sheet: scroll, text: write }[scene]();
        const capture = canvas.captureStream(30);
        if (scene === 'film') playMusic().forEach((track) => capture.addTrack(track));
        // Browsers treat a canvas as a camera, unless it has this hint, and a captured screen as if it had it.
        for (const track of capture.getVideoTracks()) track.contentHint = 'detail';
        return capture;
      };
    },
    { beat: BEAT_MS, crop: CROP, every: CHANGE_EVERY_MS, film, mark: MARK, scene, size: SIZE },
  );
  return async (): Promise<Text[]> => {
    const texts = await page.evaluate(() =>
      (window as unknown as { texts: [number, ImageData][] }).texts.map(([drawnAt, { data }]) => {
        const light = Array.from({ length: data.length / 4 }, (_, index) => String.fromCharCode(data[4 * index] ?? 0));
        return { drawnAt, pixels: btoa(light.join('')) };
      }),
    );
    return texts.map(({ drawnAt, pixels }) => ({ drawnAt, pixels: Buffer.from(pixels, 'base64') }));
  };
}
