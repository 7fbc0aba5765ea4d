import type { Size } from './geometry.ts';

/** The kinds of paper that a board can have as its background. */
export const gridTypes = [
  'linesSmall',
  'linesBig',
  'squaresSmall',
  'squaresBig',
  'dotsSmall',
  'dotsBig',
  'handwritingSmall',
  'handwritingBig',
  'music',
] as const;

export type GridType = (typeof gridTypes)[number];

interface Line {
  from: [x: number, y: number];
  to: [x: number, y: number];
  dark?: boolean;
  dashed?: boolean;
  width?: number;
}

const GREY = 'rgba(126, 126, 126, 1)';
const DARK = 'rgba(40, 40, 40, 1)';

const STAFF_MARGIN = 50;
/** On music paper, each staff takes up eight rows: three empty rows, and then five with a line. */
const STAFF_ROWS = 8;

const steps = (length: number, distance: number) => Array.from({ length: Math.ceil(length / distance) }, (_, i) => i);

const across = (width: number, y: number, look?: Pick<Line, 'dark' | 'dashed'>): Line => ({
  from: [0, y],
  to: [width, y],
  ...look,
});

function lines({ width, height }: Size, distance: number): Line[] {
  return steps(height, distance).map((row) => across(width, row * distance + 10));
}

function squares(size: Size, distance: number): Line[] {
  const columns = steps(size.width, distance).map((column) => column * distance);
  return [...lines(size, distance), ...columns.map((x): Line => ({ from: [x, 0], to: [x, size.height] }))];
}

/** Returns one short line for each dot. This line is as long as it is wide. */
function dots({ width, height }: Size, distance: number): Line[] {
  return steps(height, distance).flatMap((row) =>
    steps(width, distance).map((column): Line => {
      const [x, y] = [column * distance + 15, row * distance + 15];
      return { from: [x, y], to: [x + 2, y], dark: true, width: 2 };
    }),
  );
}

function handwriting({ width, height }: Size, distance: number): Line[] {
  const looks = [{}, { dashed: true }, { dark: true }];
  return steps(height, distance).map((row) => across(width, row * distance + 10, looks[row % looks.length]));
}

function music({ width, height }: Size, distance: number): Line[] {
  const [left, right] = [STAFF_MARGIN, width - STAFF_MARGIN];
  const wholeStaves = steps(height, distance * STAFF_ROWS).filter(
    (staff) => (staff * STAFF_ROWS + STAFF_ROWS - 1) * distance <= height,
  );
  return wholeStaves.flatMap((staff) => {
    const top = (staff * STAFF_ROWS + 3) * distance;
    const bottom = top + 4 * distance;
    return [
      ...[0, 1, 2, 3, 4].map((line): Line => {
        const y = top + line * distance;
        return { from: [left, y], to: [right, y], dark: true };
      }),
      ...[left, right].map((x): Line => ({ from: [x, top], to: [x, bottom], dark: true })),
    ];
  });
}

const PATTERNS: Record<GridType, (size: Size) => Line[]> = {
  linesSmall: (size) => lines(size, 25),
  linesBig: (size) => lines(size, 50),
  squaresSmall: (size) => squares(size, 25),
  squaresBig: (size) => squares(size, 50),
  dotsSmall: (size) => dots(size, 36),
  dotsBig: (size) => dots(size, 54),
  handwritingSmall: (size) => handwriting(size, 25),
  handwritingBig: (size) => handwriting(size, 50),
  music: (size) => music(size, 20),
};

export const gridLines = (type: GridType, size: Size) => PATTERNS[type](size);

/** Draws a kind of paper, such as squares, without scaling it: a larger window shows more lines, not wider ones. */
export function paintGrid(context: CanvasRenderingContext2D, type: GridType, size: Size) {
  context.save();
  // Whole coordinates lie between two rows of pixels, where a line one pixel wide would be blurred. Move the lines by
  // half a pixel, into the middle of a row.
  context.translate(0.5, 0.5);
  for (const { from, to, dark, dashed, width = 1 } of gridLines(type, size)) {
    context.beginPath();
    context.lineWidth = width;
    context.strokeStyle = dark ? DARK : GREY;
    context.setLineDash(dashed ? [2, 2] : []);
    context.moveTo(...from);
    context.lineTo(...to);
    context.stroke();
  }
  context.restore();
}
