export interface Size {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

/**
 * The size of the reference sheet, an imaginary sheet in the middle of the canvas, as large as it fits. All drawings
 * are measured on it, so their coordinates don't depend on the size of the window. Things beside the sheet have
 * coordinates outside of it.
 */
const REFERENCE: Size = { width: 1280, height: 720 };
const REFERENCE_RATIO = 16 / 9;

export const ratioOf = ({ width, height }: Size) => width / height;

/**
 * Returns where the reference sheet, the imaginary sheet on which all drawings are measured, lies on a canvas, and the
 * size of its pixels there.
 */
export function referenceFit({ width, height }: Size) {
  if (width / height > REFERENCE_RATIO) {
    return { left: (width - height * REFERENCE_RATIO) / 2, top: 0, scale: height / REFERENCE.height };
  }
  return { left: 0, top: (height - width / REFERENCE_RATIO) / 2, scale: width / REFERENCE.width };
}

/** Returns the largest canvas with this ratio that fits into the view. */
export function fitInto(view: Size, ratio: number): Size {
  return ratio > ratioOf(view)
    ? { width: view.width, height: view.width / ratio }
    : { width: view.height * ratio, height: view.height };
}

/** Returns the angle of an arrow's head, in degrees clockwise. The head points up before it is turned, hence the 90. */
export function calcArrowAngle(x1: number, y1: number, x2: number, y2: number) {
  const degrees = (Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI;
  return ((degrees + 360) % 360) + 90;
}

/** Returns a triangle with its tip at the first point, and its base at the height of the second. */
export function calcTrianglePoints(x1: number, y1: number, x2: number, y2: number): Point[] {
  const half = Math.abs(x1 - x2);
  return [
    { x: x1, y: y1 },
    { x: x1 - half, y: y2 },
    { x: x1 + half, y: y2 },
  ];
}

/** Returns the corners of a star with five points, one of which is at the top. */
export function calcPolygonPoints(outerRadius: number, innerRadius: number): Point[] {
  return Array.from({ length: 10 }, (_, corner) => {
    const angle = ((270 + corner * 36) * Math.PI) / 180;
    const radius = corner % 2 ? innerRadius : outerRadius;
    return { x: outerRadius + radius * Math.cos(angle), y: outerRadius + radius * Math.sin(angle) };
  });
}

/**
 * iPads leave a canvas with more than 4096 × 4096 pixels empty. This is a little less, because a canvas has whole pixels,
 * and rounding can add some.
 */
const MOST_PIXELS = 4090 * 4090;

/** How much a board can be scaled up to become a picture. */
const largestMultiplier = ({ height, width }: Size) => Math.sqrt(MOST_PIXELS / (height * width));

/**
 * Returns how many times larger than the canvas a saved picture is. The saved picture is never smaller than the canvas
 * or the picture below the drawing. It is also at least 1280 pixels wide, or 720 pixels high if the canvas is narrower
 * than 16:9. Only a photo that is too large for an iPad gets smaller.
 */
export function exportMultiplier(canvas: Size, picture: Size | null) {
  const { width, height } = picture ?? canvas;
  const needed =
    ratioOf(canvas) < REFERENCE_RATIO
      ? Math.max(REFERENCE.height, height) / canvas.height
      : Math.max(REFERENCE.width, width) / canvas.width;
  return Math.min(Math.max(1, needed), largestMultiplier(canvas));
}

const PREVIEW_SHORT_SIDE = 360;

/** Returns the size of a board's picture in the list of all boards. */
export function previewSize(canvas: Size): Size {
  const scale = PREVIEW_SHORT_SIDE / Math.min(canvas.width, canvas.height);
  return { width: canvas.width * scale, height: canvas.height * scale };
}
