import type { Tool } from '../tools.ts';

/**
 * Creates a cursor with a white edge, so that it shows on every colour. The hot spot is the pixel that draws or
 * selects.
 */
function cursor(path: string, hotSpot: [x: number, y: number], otherwise: string) {
  const line = (colour: string, width: number) =>
    `<path d="${path}" fill="#fff" stroke="${colour}" stroke-width="${width}"/>`;
  const image = `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" stroke-linecap="round" stroke-linejoin="round">${line('#fff', 4)}${line('#26074f', 1.5)}</svg>`;
  return `url("data:image/svg+xml,${encodeURIComponent(image)}") ${hotSpot.join(' ')}, ${otherwise}`;
}

const pencil = cursor(
  'M1.5 1.5l1 4.5L14 17.5a1.8 1.8 0 0 0 2.6 0l.9-.9a1.8 1.8 0 0 0 0-2.6L6 2.5z',
  [1, 0],
  'crosshair',
);
const text = cursor('M1.5 1.5h5M4 1.5v18M1.5 19.5h5', [4, 1], 'text');
const eraser = cursor('M3 8l5-5 11 11-5 5zM7 12l5-5', [4, 4], 'cell');
const select = cursor('M1.5 1.5l15 5.5-6.5 3L7 17.5z', [1, 1], 'default');
const move = cursor(
  'M10 2v16M2 10h16M7.5 4.5L10 2l2.5 2.5M7.5 15.5L10 18l2.5-2.5M4.5 7.5L2 10l2.5 2.5M15.5 7.5L18 10l-2.5 2.5',
  [10, 10],
  'move',
);
const shape = 'crosshair';

/** The cursor of each tool. The tool `move` has a second one, for places with a thing. */
export const cursors: Record<Tool, [cursor: string, over?: string]> = {
  pen: [pencil],
  highlighter: [pencil],
  text: [text],
  eraser: [eraser],
  move: [select, move],
  rectangle: [shape],
  circle: [shape],
  line: [shape],
  arrow: [shape],
  triangle: [shape],
  star: [shape],
};
