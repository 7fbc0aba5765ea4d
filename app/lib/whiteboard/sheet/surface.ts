import { Canvas, type FabricObject } from 'fabric';
import { referenceFit, type Size } from '../geometry.ts';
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

  /** Returns a picture of the whole board in the given size, without selection handles. */
  paint({ width, height }: Size) {
    const picture = document.createElement('canvas');
    picture.width = Math.round(width);
    picture.height = Math.round(height);
    const context = picture.getContext('2d');
    if (!context) throw new Error('no 2D context');
    context.scale(picture.width / this.width, picture.height / this.height);
    this.skipControlsDrawing = true;
    this.renderCanvas(context, this.getObjects());
    this.skipControlsDrawing = false;
    return picture;
  }

  _renderBackground(context: CanvasRenderingContext2D) {
    const { height, width } = this;
    const { grid, picture } = this.backdrop;
    context.save();
    context.fillStyle = '#FFFFFF';
    context.fillRect(0, 0, width, height);
    if (picture) context.drawImage(picture, 0, 0, width, height);
    if (grid) paintGrid(context, grid, { width, height });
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
