import {
  Ellipse,
  type FabricObject,
  Group,
  Line,
  Point as KitPoint,
  Polygon,
  Rect,
  Triangle,
  type TOriginX,
  type TOriginY,
} from 'fabric';
import { calcArrowAngle, calcPolygonPoints, calcTrianglePoints, type Point } from '../geometry.ts';
import type { ShapeTool } from '../tools.ts';
import type { Draft } from './draft.ts';

export interface ShapeLook {
  border: string;
  fill: string;
  width: number;
}

interface Drag extends ShapeLook {
  from: Point;
  to: Point;
  /**
   * How large a pixel of the screen is on the reference sheet. A press without a movement leaves a triangle or a star
   * of a fixed number of these pixels, so it has the same size in every window.
   */
  pixel: number;
}

const HEAD_SIZE = 2.3;

function placed<Shape extends FabricObject>(shape: Shape, { x, y }: Point, originX: TOriginX, originY: TOriginY) {
  shape.setPositionByOrigin(new KitPoint(x, y), originX, originY);
  return shape;
}

const outline = ({ border, width }: ShapeLook) => ({ stroke: border, strokeUniform: true, strokeWidth: width });

/**
 * Returns the top left corner of a shape with its border. Half of the border lies outside of the area that the user has
 * dragged over.
 */
function corner({ from, to, width }: Drag) {
  return { x: Math.min(from.x, to.x) - width / 2, y: Math.min(from.y, to.y) - width / 2 };
}

const extent = ({ from, to }: Drag) => ({ width: Math.abs(to.x - from.x), height: Math.abs(to.y - from.y) });

const hasMoved = ({ from, to }: Drag) => from.x !== to.x || from.y !== to.y;

function rectangle(drag: Drag) {
  const shape = new Rect({ ...extent(drag), ...outline(drag), fill: drag.fill });
  return placed(shape, corner(drag), 'left', 'top');
}

function circle(drag: Drag) {
  const { width, height } = extent(drag);
  const shape = new Ellipse({ rx: width / 2, ry: height / 2, ...outline(drag), fill: drag.fill });
  return placed(shape, corner(drag), 'left', 'top');
}

const line = ({ from, to, ...look }: Drag) =>
  new Line([from.x, from.y, to.x, to.y], { ...outline(look), fill: null, strokeLineCap: 'round' });

function arrow({ border, from, to, width }: Drag) {
  const size = HEAD_SIZE * width;
  const angle = calcArrowAngle(from.x, from.y, to.x, to.y);
  const head = new Triangle({ angle, fill: border, height: size, stroke: border, width: size });
  const shaft = new Line([from.x, from.y, to.x, to.y], { stroke: border, strokeLineCap: 'round', strokeWidth: width });
  return new Group([placed(head, to, 'center', 'center'), shaft]);
}

function triangle(drag: Drag) {
  const { fill, from, pixel, to, width } = drag;
  const half = width / 2;
  const start = { x: from.x - half, y: from.y - half };
  const points = hasMoved(drag)
    ? calcTrianglePoints(from.x, from.y, to.x - half, to.y - half)
    : calcTrianglePoints(start.x, start.y, start.x + 10 * pixel, start.y + 10 * pixel);
  return placed(new Polygon(points, { ...outline(drag), fill }), hasMoved(drag) ? from : start, 'center', 'center');
}

function star(drag: Drag) {
  const { fill, from, pixel, to, width } = drag;
  const radius = hasMoved(drag) ? Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y)) : 50 * pixel;
  const shape = new Polygon(calcPolygonPoints(radius, radius / 2), { ...outline(drag), fill });
  const start = { x: from.x - width / 2, y: from.y - width / 2 };
  return placed(shape, start, to.x < from.x ? 'right' : 'left', to.y < from.y ? 'bottom' : 'top');
}

const SHAPES: Record<ShapeTool, (drag: Drag) => FabricObject> = { arrow, circle, line, rectangle, star, triangle };

/** A shape that the user is drawing. It changes with each movement of the pointer. */
export default class Shape implements Draft {
  #to: Point;

  constructor(
    private layer: CanvasRenderingContext2D,
    private tool: ShapeTool,
    private look: ShapeLook,
    private from: Point,
    private pixel: number,
  ) {
    this.#to = from;
    this.follow([from]);
  }

  follow(points: readonly Point[]) {
    this.#to = points.at(-1) ?? this.#to;
    const { layer } = this;
    layer.save();
    layer.resetTransform();
    layer.clearRect(0, 0, layer.canvas.width, layer.canvas.height);
    layer.restore();
    this.finish().render(layer);
  }

  finish() {
    const { from, look, pixel, tool } = this;
    return SHAPES[tool]({ ...look, from, pixel, to: this.#to });
  }
}
