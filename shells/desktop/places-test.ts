import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Bounds, WindowRole } from './api.ts';
import { cornerDisplay, cornerOn, displayOf, fitInto } from './places.ts';

const bounds = (left: number, top: number, width: number, height: number): Bounds => ({ left, top, width, height });
const [laptop, projector] = [bounds(0, 0, 1366, 768), bounds(1366, 0, 1920, 1080)];

test('a window is on the display that shows most of it, also when its corner is on another one', () => {
  const window = bounds(1300, 40, 960, 600);
  assert.equal(displayOf(window, [laptop, projector]), projector);
  assert.equal(cornerDisplay(window, [projector, laptop]), laptop);
  assert.equal(cornerDisplay(bounds(-20, 900, 960, 600), [projector, laptop]), laptop);
});

test('nothing of a window stays outside of its display', () => {
  const room = bounds(1, 20, 909, 487);
  const cases: [what: string, window: Bounds, fitting: Bounds][] = [
    ['larger than the display', bounds(-24, -44, 960, 600), room],
    ['its title bar above the display', bounds(199, 0, 514, 400), bounds(199, 20, 514, 400)],
    ['beyond the right and the lower edge', bounds(800, 400, 480, 270), bounds(430, 237, 480, 270)],
    ['fits already', bounds(200, 100, 480, 270), bounds(200, 100, 480, 270)],
  ];
  for (const [what, window, fitting] of cases) assert.deepEqual(fitInto(room, window), fitting, what);
});

test('the toolbar, the small view and the client have their places on the display that has the window', () => {
  const size = { width: 480, height: 270 };
  const cases: [role: WindowRole, left: number, top: number][] = [
    [{ is: 'toolbar', ...size, position: 'top_center' }, 1366 + 720, 0],
    [{ is: 'toolbar', ...size, position: 'bottom_right' }, 1366 + 1440, 810],
    [{ is: 'small view' }, 1366 + 1440 - 50, 50],
    [{ is: 'client' }, 1366 + 720, 405],
  ];
  for (const [role, left, top] of cases) assert.deepEqual(cornerOn(projector, role, size), { left, top });
});
