export interface Size {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

/**
 * Drawings are made for a sheet of this size, whatever the window. The largest sheet of this shape stands in the middle
 * of the canvas; what is drawn beside it has coordinates outside it.
 */
export const REFERENCE: Size = { width: 1280, height: 720 };
const REFERENCE_RATIO = 16 / 9;

export const ratioOf = ({ width, height }: Size) => width / height;

/** Where the reference sheet lies on a canvas, and how large one of its pixels is there. */
export function referenceFit({ width, height }: Size) {
  if (width / height > REFERENCE_RATIO) {
    return { left: (width - height * REFERENCE_RATIO) / 2, top: 0, scale: height / REFERENCE.height };
  }
  return { left: 0, top: (height - width / REFERENCE_RATIO) / 2, scale: width / REFERENCE.width };
}

/** The largest canvas of a shape that a view has room for. */
export function fitInto(view: Size, ratio: number): Size {
  return ratio > ratioOf(view)
    ? { width: view.width, height: view.width / ratio }
    : { width: view.height * ratio, height: view.height };
}

/** The direction of a line in degrees clockwise. An arrow's head points up before it is turned, hence the 90. */
export function calcArrowAngle(x1: number, y1: number, x2: number, y2: number) {
  const degrees = (Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI;
  return ((degrees + 360) % 360) + 90;
}

/** A point of the first two, and a base on the level of the second. */
export function calcTrianglePoints(x1: number, y1: number, x2: number, y2: number): Point[] {
  const half = Math.abs(x1 - x2);
  return [
    { x: x1, y: y1 },
    { x: x1 - half, y: y2 },
    { x: x1 + half, y: y2 },
  ];
}

/** A star of five points, one of them up. */
export function calcPolygonPoints(outerRadius: number, innerRadius: number): Point[] {
  return Array.from({ length: 10 }, (_, corner) => {
    const angle = ((270 + corner * 36) * Math.PI) / 180;
    const radius = corner % 2 ? innerRadius : outerRadius;
    return { x: outerRadius + radius * Math.cos(angle), y: outerRadius + radius * Math.sin(angle) };
  });
}

/** How large a picture of the drawing gets: never smaller than the canvas, a usual display or the picture below it. */
export function exportMultiplier(canvas: Size, picture: Size | null) {
  const { width, height } = picture ?? canvas;
  const needed =
    ratioOf(canvas) < REFERENCE_RATIO
      ? Math.max(REFERENCE.height, height) / canvas.height
      : Math.max(REFERENCE.width, width) / canvas.width;
  return Math.max(1, needed);
}

const PREVIEW_SHORT_SIDE = 360;

/** The picture of a board in the list of all boards. */
export function previewSize(canvas: Size): Size {
  const scale = PREVIEW_SHORT_SIDE / Math.min(canvas.width, canvas.height);
  return { width: canvas.width * scale, height: canvas.height * scale };
}
