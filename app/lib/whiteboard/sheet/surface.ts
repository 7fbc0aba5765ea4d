import { Canvas, type FabricObject } from 'fabric';
import { around, referenceFit, type Area, type Size } from '../geometry.ts';
import { type GridType, paintGrid } from '../grids.ts';

export interface Backdrop {
  picture: HTMLImageElement | null;
  grid: GridType | null;
}

type Layers = [below: HTMLCanvasElement, above: HTMLCanvasElement];

/**
 * The canvas of the drawing kit, with methods for the whiteboard. All things on it have coordinates of the reference
 * sheet (see `geometry.ts`). The canvas converts them to the window's pixels, so a resized window changes no drawing.
 */
export default class Surface extends Canvas {
  backdrop: Backdrop = { picture: null, grid: null };
  /**
   * All things except the selected one, painted once, so that a movement of the selected thing doesn't draw the others
   * again.
   */
  #still?: { around: FabricObject; layers: Layers };

  /** The area of which `paint` is drawing a picture. */
  #painted?: Area;

  constructor(...args: ConstructorParameters<typeof Canvas>) {
    super(...args);
    // The browser empties a canvas when the graphics driver starts anew.
    const { lowerCanvasEl, upperCanvasEl } = this;
    for (const canvas of [lowerCanvasEl, upperCanvasEl]) {
      canvas.addEventListener('contextrestored', () => this.fit({ height: this.height, width: this.width }));
    }
  }

  fit(size: Size) {
    this.setDimensions(size);
    const { left, scale, top } = referenceFit(size);
    this.setViewportTransform([scale, 0, 0, scale, left, top]);
    this.changed();
  }

  /** Call this when anything on the board except the selected thing has changed, so that it is painted anew. */
  changed() {
    this.#still = undefined;
    this.requestRenderAll();
  }

  /** Draws one more thing on top of the others, without drawing those again. */
  addOnTop(object: FabricObject) {
    this.add(object);
    this.#still = undefined;
    const context = this.getContext();
    context.save();
    context.transform(...this.viewportTransform);
    object.render(context);
    context.restore();
  }

  /**
   * Empties the layer above the drawing, and returns it. The line or shape that the user is just drawing appears there
   * until it is finished. The layer has the board's coordinates, which don't depend on the size of the window.
   */
  openLayer() {
    const context = this.contextTop;
    this.clearContext(context);
    // Mark the layer as clean. The drawing kit clears a layer that is marked as dirty, to remove the caret of a text,
    // and would wipe off what is drawn here.
    this.contextTopDirty = false;
    context.save();
    context.transform(...this.viewportTransform);
    return context;
  }

  closeLayer() {
    const context = this.contextTop;
    context.restore();
    this.clearContext(context);
    context.canvas.style.opacity = '';
  }

  /** The part of the board that the window shows, in the window's pixels. */
  get view(): Area {
    return { height: this.height, left: 0, top: 0, width: this.width };
  }

  /** The view, and all that was drawn beside it in a window of another shape. */
  get extent() {
    const [scale, , , , x, y] = this.viewportTransform;
    const things = this.getObjects().map((object): Area => {
      const { height, left, top, width } = object.getBoundingRect();
      return { height: height * scale, left: left * scale + x, top: top * scale + y, width: width * scale };
    });
    return around([this.view, ...things]);
  }

  /** Returns a picture of an area of the board in the given size, without selection handles. */
  paint({ width, height }: Size, area = this.view) {
    const picture = document.createElement('canvas');
    picture.width = Math.round(width);
    picture.height = Math.round(height);
    const context = picture.getContext('2d');
    if (!context) throw new Error('no 2D context');
    context.scale(picture.width / area.width, picture.height / area.height);
    context.translate(-area.left, -area.top);
    this.#painted = area;
    Object.assign(this, { skipControlsDrawing: true, skipOffscreen: false });
    this.renderCanvas(context, this.getObjects());
    Object.assign(this, { skipControlsDrawing: false, skipOffscreen: true });
    this.#painted = undefined;
    return picture;
  }

  _renderBackground(context: CanvasRenderingContext2D) {
    const area = this.#painted ?? this.view;
    const { height, left, top, width } = area;
    const { grid, picture } = this.backdrop;
    context.save();
    context.fillStyle = '#FFFFFF';
    context.fillRect(left, top, width, height);
    if (picture) context.drawImage(picture, 0, 0, this.width, this.height);
    if (grid) paintGrid(context, grid, area);
    context.restore();
  }

  _renderObjects(context: CanvasRenderingContext2D, objects: FabricObject[]) {
    const active = this.getActiveObject();
    if (!active || this.skipControlsDrawing) {
      super._renderObjects(context, objects);
      return;
    }
    if (this.#still?.around !== active) this.#still = { around: active, layers: this.layersAround(active, objects) };
    const [below, above] = this.#still.layers;
    this.drawLayer(context, below);
    active.render(context);
    this.drawLayer(context, above);
  }

  private layersAround(active: FabricObject, objects: FabricObject[]): Layers {
    const place = objects.indexOf(active);
    return [this.layerOf(objects.slice(0, place)), this.layerOf(objects.slice(place + 1))];
  }

  private layerOf(objects: FabricObject[]) {
    const layer = document.createElement('canvas');
    const { height, width } = this.lowerCanvasEl;
    Object.assign(layer, { height, width });
    const context = layer.getContext('2d');
    if (context && objects.length > 0) {
      context.scale(width / this.width, height / this.height);
      context.transform(...this.viewportTransform);
      super._renderObjects(context, objects);
    }
    return layer;
  }

  private drawLayer(context: CanvasRenderingContext2D, layer: HTMLCanvasElement) {
    context.save();
    context.resetTransform();
    context.drawImage(layer, 0, 0);
    context.restore();
  }
}
