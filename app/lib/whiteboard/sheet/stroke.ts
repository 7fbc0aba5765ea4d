import { Color, Path, Point as KitPoint, util } from 'fabric';
import type { Point } from '../geometry.ts';
import type { FreehandTool } from '../tools.ts';
import type { Draft } from './draft.ts';

export interface Brush {
  tool: FreehandTool;
  colour: string;
  width: number;
}

const middle = (a: Point, b: Point) => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
const isSame = (a: Point, b: Point) => a.x === b.x && a.y === b.y;

/**
 * A free-hand line. Each move draws only its own piece, so a long line is as fast as a short one. The highlighter's
 * pieces are opaque on a translucent layer, because translucent pieces would show where they overlap.
 */
export default class Stroke implements Draft {
  #points: Point[];
  #end: Point;

  constructor(
    private layer: CanvasRenderingContext2D,
    private brush: Brush,
    start: Point,
  ) {
    const colour = new Color(brush.colour);
    layer.canvas.style.opacity = String(colour.getAlpha());
    layer.strokeStyle = colour.setAlpha(1).toRgba();
    layer.lineWidth = brush.width;
    layer.lineCap = 'round';
    layer.lineJoin = 'round';
    this.#points = [start];
    this.#end = start;
    // A press without a movement draws a dot. Browsers draw nothing for a line without a length, so the dot is a very
    // short line.
    this.draw(() => layer.lineTo(start.x + brush.width / 1000, start.y));
  }

  follow(points: readonly Point[]) {
    this.draw(() => {
      for (const point of points) {
        const last = this.#points.at(-1) ?? point;
        if (isSame(last, point)) continue;
        this.#points.push(point);
        this.#end = middle(last, point);
        this.layer.quadraticCurveTo(last.x, last.y, this.#end.x, this.#end.y);
      }
    });
  }

  finish() {
    const { colour, tool, width } = this.brush;
    const [start = this.#end] = this.#points;
    const points = this.#points.length > 1 ? this.#points : [start, start];
    const path = util.getSmoothPathFromPoints(
      points.map(({ x, y }) => new KitPoint(x, y)),
      width / 1000,
    );
    return new Path(path, {
      fill: null,
      name: tool,
      stroke: colour,
      strokeLineCap: 'round',
      strokeLineJoin: 'round',
      strokeUniform: true,
      strokeWidth: width,
    });
  }

  private draw(piece: () => void) {
    this.layer.beginPath();
    this.layer.moveTo(this.#end.x, this.#end.y);
    piece();
    this.layer.stroke();
  }
}
