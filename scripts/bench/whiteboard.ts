import type { Browser, Page } from '@playwright/test';
import { startBox } from '../../peers/box/index.ts';
import { enterRoom, ROOM } from '../../tests/flows/client.ts';
import { inMs, newPage, serveBaseline, startClient, type Result } from './stage.ts';

const STROKES = 500;
/** The curve is drawn during this many frames, which take five seconds. */
const FRAMES = 300;
const POINTS_A_FRAME = 4;
const FRAME_MS = 16;

interface Figures {
  longest: number;
  lift: number;
}

/** Opens the baseline: a page with a canvas that draws the same lines, and nothing else. */
async function openBareCanvas(page: Page) {
  await page.goto('/');
  await page.evaluate(() => {
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { height: 800, width: 1280 });
    canvas.style.cssText = 'position: fixed; inset: 0';
    document.body.append(canvas);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('no 2D context');
    Object.assign(context, { lineCap: 'round', lineJoin: 'round', lineWidth: 10 });
    let last: PointerEvent | null = null;
    const draw = (event: PointerEvent) => {
      if (!last) return;
      context.beginPath();
      context.moveTo(last.clientX, last.clientY);
      context.lineTo(event.clientX, event.clientY);
      context.stroke();
      last = event;
    };
    canvas.addEventListener('pointerdown', (event) => (last = event));
    canvas.addEventListener('pointermove', draw);
    canvas.addEventListener('pointerup', () => (last = null));
  });
}

/**
 * Fills the board, then draws one long curve over it. Returns the time of the longest frame, and of the frame in which
 * the pen is lifted.
 */
function draw(page: Page) {
  return page.evaluate(
    async ({ frames, points, strokes }) => {
      const canvas = [...document.querySelectorAll('canvas')].at(-1);
      if (!canvas) throw new Error('nothing to draw on');
      const at = (type: string, clientX: number, clientY: number) =>
        canvas.dispatchEvent(
          new PointerEvent(type, { bubbles: true, button: 0, clientX, clientY, isPrimary: true, pointerId: 1 }),
        );
      const place = (step: number): [number, number] => [
        640 + 500 * Math.sin(step / 50),
        400 + 250 * Math.sin(step / 37),
      ];
      const busy = (work: () => void) =>
        new Promise<number>((resolve) => {
          requestAnimationFrame(() => {
            const begin = performance.now();
            work();
            // This message arrives after the frame has been drawn.
            const { port1, port2 } = new MessageChannel();
            port1.onmessage = () => resolve(performance.now() - begin);
            port2.postMessage(null);
          });
        });

      for (let stroke = 0; stroke < strokes; stroke += 1) {
        const [x, y] = place(stroke * 11);
        at('pointerdown', x, y);
        for (let step = 1; step <= 20; step += 1) at('pointermove', x + step * 6, y + 30 * Math.sin(step / 3));
        at('pointerup', x + 120, y);
        if (stroke % 20 === 0) await busy(() => {});
      }

      at('pointerdown', ...place(0));
      let longest = 0;
      for (let frame = 0; frame < frames; frame += 1) {
        const time = await busy(() => {
          for (let point = 0; point < points; point += 1) at('pointermove', ...place(frame * points + point));
        });
        longest = Math.max(longest, time);
      }
      const lift = await busy(() => at('pointerup', ...place(frames * points)));
      return { lift, longest };
    },
    { frames: FRAMES, points: POINTS_A_FRAME, strokes: STROKES },
  );
}

/** Returns the shortest times of three rounds. Other work of the machine can only make a round slower. */
async function calmestOf(page: Page) {
  const rounds: Figures[] = [];
  for (let round = 0; round < 3; round += 1) rounds.push(await draw(page));
  return {
    lift: Math.min(...rounds.map(({ lift }) => lift)),
    longest: Math.min(...rounds.map(({ longest }) => longest)),
  };
}

/** Measures how a user draws a long curve over a full board, and lifts the pen. */
export async function measureWhiteboard(browser: Browser): Promise<Result[]> {
  const baseline = await serveBaseline();
  const barePage = await newPage(browser, baseline.url);
  await openBareCanvas(barePage);
  const bare = await calmestOf(barePage);
  await barePage.close();

  const [client, box] = [await startClient(), await startBox({ host: '127.0.0.97' })];
  const record = client.backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  if (record) record.ip_address = '127.0.0.97';
  const page = await newPage(browser, client.url);
  await enterRoom(page);
  await page.getByRole('button', { name: 'Whiteboard' }).click();
  await page.getByRole('button', { name: 'Whiteboard Undo' }).waitFor();
  await page.locator('canvas').last().waitFor();
  const duru = await calmestOf(page);
  await Promise.all([client.close(), box.close(), baseline.close()]);

  const result = (what: string, own: number, bareTime: number): Result => ({
    what,
    baseline: `${inMs(bareTime)}, a bare canvas`,
    duru: inMs(own),
    aim: `at most ${FRAME_MS} ms`,
    reached: own <= FRAME_MS,
  });
  return [
    result(`A long curve over ${STROKES} strokes: the longest frame`, duru.longest, bare.longest),
    result('Lifting the pen afterwards', duru.lift, bare.lift),
  ];
}
