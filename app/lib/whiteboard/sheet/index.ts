import { type FabricObject, IText, Point as KitPoint, util } from 'fabric';
import type { BoardItem } from '../board.ts';
import type { Point, Size } from '../geometry.ts';
import { type ColourTool, isFreehandTool, isShapeTool, type Tool } from '../tools.ts';
import { cursors } from './cursors.ts';
import type { Draft } from './draft.ts';
import { isEmptyText, recolour, turn } from './kit.ts';
import Shape, { type ShapeLook } from './shapes.ts';
import Stroke from './stroke.ts';
import Surface, { type Backdrop } from './surface.ts';

/**
 * How the next things that the user draws will look: the widths of lines and of the shapes' borders, the colours of
 * shapes, and the size of texts. Sizes are in pixels of the reference sheet (see `geometry.ts`).
 */
export interface Look {
  brushWidth: number;
  shape: ShapeLook;
  textSize: number;
}

interface Listener {
  /**
   * Is called when the user has drawn or changed a thing, or has wiped with the eraser. After a change of colour,
   * `onRecolour` is called instead.
   */
  onChange: () => unknown;
  /**
   * Is called when the selected thing has got another colour. While the user is still mixing this colour, `isMixing` is
   * true.
   */
  onRecolour: (isMixing: boolean) => unknown;
  onSelect: (css: string) => unknown;
}

const ERASER_TOLERANCE = 4;
const FONT = '"Atkinson Hyperlegible Next Variable", system-ui, sans-serif';
/** The drawing kit measures all letters at each key press, so a longer text would freeze the page. */
const LONGEST_TEXT = 2000;

const isColour = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && value !== 'transparent';

/**
 * The sheet that the user draws on, and the selected tool. Only the files in this folder use the drawing kit, the
 * library that draws on the canvas. Other code knows only tools, colours, and boards as lists of items.
 */
export default class Sheet {
  brushColour = 'rgba(0, 0, 0, 1)';

  #surface: Surface;
  #tool: Tool = 'pen';
  /** The finger, pen or mouse that is drawing now. */
  #pointer: Pick<PointerEvent, 'pointerId' | 'pointerType'> | null = null;
  #draft: Draft | null = null;
  /** The last position of the eraser, while the user erases. */
  #eraser: Point | null = null;
  /**
   * The things that the current press has erased, and their places among the others. They come back if the press is
   * discarded.
   */
  #erased: [place: number, object: FabricObject][] = [];
  /**
   * The saved forms of the things. They are kept, so that a step of the history doesn't have to save all things anew.
   */
  #items = new WeakMap<FabricObject, BoardItem>();
  /** Whether the drawing has moved up for a text. */
  #isRaised = false;

  constructor(
    canvas: HTMLCanvasElement,
    private listener: Listener,
  ) {
    this.#surface = new Surface(canvas, {
      enablePointerEvents: true,
      perPixelTargetFind: true,
      renderOnAddRemove: false,
      selection: false,
      targetFindTolerance: ERASER_TOLERANCE,
    });
    this.#surface.setTargetFindTolerance(ERASER_TOLERANCE);
    this.#surface.on('object:modified', ({ target }) => this.handleModified(target));
    this.#surface.on('selection:created', ({ selected }) => this.handleSelected(selected[0]));
    this.#surface.on('selection:updated', ({ selected }) => this.handleSelected(selected[0]));
    this.#surface.on('text:editing:entered', ({ target }) => {
      const { hiddenTextarea: field } = target;
      if (!field) return;
      field.maxLength = LONGEST_TEXT;
      // The text is typed into a field that nobody sees. iPhones enlarge the whole page for a field with smaller letters.
      field.style.fontSize = '16px';
    });
    this.#surface.on('text:changed', ({ target }) => turn(target));
    this.#surface.on('text:editing:exited', () => {
      if (this.#isRaised) this.fit(this.size);
    });
  }

  close() {
    this.leaveText();
    return this.#surface.dispose();
  }

  get size(): Size {
    const { height, width } = this.#surface;
    return { height, width };
  }

  fit(size: Size) {
    this.#isRaised = false;
    this.#surface.fit(size);
  }

  /**
   * Moves the drawing up if the text that the user is writing lies below this height of the window. Otherwise a phone's
   * keyboard would cover it. The drawing moves back when the text is finished.
   */
  raiseText(limit: number) {
    const text = this.#surface.getActiveObject();
    if (!(text instanceof IText) || !text.isEditing) return;
    const { height, top } = text.getBoundingRect();
    const [, , , scale, , offset] = this.#surface.viewportTransform;
    const bottom = this.#surface.upperCanvasEl.getBoundingClientRect().top + (top + height) * scale + offset;
    if (bottom <= limit) return;
    this.#isRaised = true;
    this.#surface.relativePan(new KitPoint(0, limit - bottom));
    this.#surface.changed();
  }

  setBackdrop(backdrop: Backdrop) {
    this.#surface.backdrop = backdrop;
    this.#surface.changed();
  }

  /** Returns a picture of the board. */
  paint(size: Size) {
    return this.#surface.paint(size);
  }

  // Boards

  get items(): readonly BoardItem[] {
    const active = this.#surface.getActiveObject();
    const written = this.#surface.getObjects().filter((object) => !isEmptyText(object));
    return written.map((object) => {
      const known = object === active ? undefined : this.#items.get(object);
      const item = known ?? (object.toObject() as BoardItem);
      this.#items.set(object, item);
      return item;
    });
  }

  /** Shows other items in place of the current ones. Things that are in both lists stay as they are. */
  async show(items: readonly BoardItem[]) {
    this.deselect();
    const surface = this.#surface;
    const known = new Map(surface.getObjects().map((object) => [this.#items.get(object), object]));
    const missing = items.filter((item) => !known.has(item));
    const revived = await util.enlivenObjects<FabricObject>([...missing]);
    if (surface.disposed) return;
    revived.forEach((object, index) => {
      const item = missing[index];
      if (!item) return;
      this.#items.set(object, item);
      known.set(item, object);
    });
    surface.remove(...surface.getObjects());
    surface.add(...items.flatMap((item) => known.get(item) ?? []));
    surface.changed();
  }

  // Tools

  selectTool(tool: Tool) {
    this.#tool = tool;
    this.leaveText();
    const surface = this.#surface;
    const [cursor, hoverCursor = cursor] = cursors[tool];
    Object.assign(surface, { defaultCursor: cursor, hoverCursor, moveCursor: hoverCursor });
    surface.skipTargetFind = tool !== 'move';
    surface.setCursor(cursor);
  }

  /**
   * Returns true when the sheet handles the press itself. The drawing kit handles presses only for the tool that
   * selects and moves things.
   */
  press(event: PointerEvent, look: Look) {
    if (this.#tool === 'move') return false;
    const { button, isPrimary, pointerId, pointerType } = event;
    if (!isPrimary || button !== 0) return true;
    const before = this.#pointer?.pointerType;
    // Ignore touches while a pen draws: they come from the hand that rests on the screen.
    if (before === 'pen' && pointerType === 'touch') return true;
    if (before === 'touch' && pointerType === 'pen') this.discard();
    else if (before !== undefined) {
      // The page may have missed the end of the last press. End that press now, and ignore the new one.
      this.lift();
      return true;
    }
    this.#pointer = { pointerId, pointerType };
    this.deselect();
    const point = this.pointOf(event);
    if (this.#tool === 'eraser') {
      this.eraseUpTo(point);
    } else if (this.#tool !== 'text') {
      this.#draft = this.begin(point, look);
    }
    return true;
  }

  move(event: PointerEvent) {
    if (!this.isDrawing(event)) return;
    // One event can hold several points, because a fast hand makes more points than there are frames.
    const events = event.getCoalescedEvents?.() ?? [];
    const points = (events.length > 0 ? events : [event]).map(this.pointOf);
    if (this.#eraser) points.forEach((point) => this.eraseUpTo(point));
    this.#draft?.follow(points);
  }

  release(event: PointerEvent, look: Look) {
    if (!this.isDrawing(event)) return;
    this.lift();
    if (this.#tool === 'text') this.write(this.pointOf(event), look);
  }

  /**
   * The system cancels a touch that was the palm of a hand or began a gesture, so remove what the touch has drawn. It
   * cancels a pen that has only moved too far from the screen, so keep what the pen has drawn.
   */
  cancel(event: PointerEvent) {
    if (!this.isDrawing(event)) return;
    if (event.pointerType === 'touch') this.discard();
    else this.lift();
  }

  private isDrawing({ pointerId }: PointerEvent) {
    return pointerId === this.#pointer?.pointerId;
  }

  /** Ends the current press, and keeps what it has drawn. */
  lift() {
    this.#pointer = null;
    this.#eraser = null;
    if (this.#draft) this.finish(this.#draft);
    // All that one wipe erases is one step.
    if (this.#erased.length > 0) this.listener.onChange();
    this.#erased = [];
  }

  /** Ends the current press, and undoes what it has drawn or erased. */
  private discard() {
    this.#pointer = null;
    this.#eraser = null;
    if (this.#draft) this.#surface.closeLayer();
    this.#draft = null;
    if (this.#erased.length === 0) return;
    for (const [place, object] of this.#erased.reverse()) this.#surface.insertAt(place, object);
    this.#erased = [];
    this.#surface.changed();
  }

  private begin(point: Point, { brushWidth: width, shape }: Look): Draft | null {
    const tool = this.#tool;
    const layer = this.#surface.openLayer();
    if (isFreehandTool(tool)) return new Stroke(layer, { colour: this.brushColour, tool, width }, point);
    if (isShapeTool(tool)) return new Shape(layer, tool, shape, point, 1 / this.#surface.getZoom());
    return null;
  }

  private finish(draft: Draft) {
    this.#draft = null;
    this.#surface.closeLayer();
    this.#surface.addOnTop(draft.finish());
    this.listener.onChange();
  }

  private pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top } = this.#surface.upperCanvasEl.getBoundingClientRect();
    const [scale, , , , x, y] = this.#surface.viewportTransform;
    return { x: (clientX - left - x) / scale, y: (clientY - top - y) / scale };
  };

  // Erasing

  /**
   * Erases along the way from the eraser's last position to this one. A fast hand leaves gaps between its points, and a
   * thin line in a gap would stay.
   */
  private eraseUpTo(to: Point) {
    const from = this.#eraser ?? to;
    this.#eraser = to;
    const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / ERASER_TOLERANCE));
    for (let step = 1; step <= steps; step += 1) {
      const place = new KitPoint(from).lerp(new KitPoint(to), step / steps);
      const { target } = this.#surface.searchPossibleTargets(this.#surface.getObjects(), place);
      if (!target) continue;
      this.#erased.push([this.#surface.getObjects().indexOf(target), target]);
      this.#surface.remove(target);
      this.#surface.changed();
    }
  }

  // Text

  private write({ x, y }: Point, { textSize }: Look) {
    const text = new IText('', { fill: this.brushColour, fontFamily: FONT, fontSize: textSize });
    text.setPositionByOrigin(new KitPoint(x, y), 'left', 'top');
    this.#surface.add(text);
    this.#surface.setActiveObject(text);
    text.enterEditing();
    this.#surface.changed();
  }

  get isWriting() {
    const active = this.#surface.getActiveObject();
    return active instanceof IText && active.isEditing && !isEmptyText(active);
  }

  /** Ends the editing of a text. If the text has changed, the listener's `onChange` is called. */
  leaveText() {
    const active = this.#surface.getActiveObject();
    if (active instanceof IText && active.isEditing) this.deselect();
  }

  // The selected thing

  recolour(tool: ColourTool, colour: string, isMixing: boolean) {
    const object = this.#surface.getActiveObject();
    if (!object || !recolour(object, tool, colour)) return;
    this.#surface.requestRenderAll();
    this.listener.onRecolour(isMixing);
  }

  private deselect() {
    if (!this.#surface.getActiveObject()) return;
    this.#surface.discardActiveObject();
    this.#surface.requestRenderAll();
  }

  private handleModified(object: FabricObject) {
    this.#items.delete(object);
    this.listener.onChange();
  }

  private handleSelected(object?: FabricObject) {
    const css = [object?.fill, object?.stroke].find(isColour);
    if (css) this.listener.onSelect(css);
  }
}
