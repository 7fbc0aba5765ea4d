export type ShapeTool = 'rectangle' | 'circle' | 'line' | 'arrow' | 'triangle' | 'star';
export type FreehandTool = 'pen' | 'highlighter';
export type Tool = FreehandTool | ShapeTool | 'eraser' | 'move' | 'text';

/** The tools that have a colour of their own. Shapes have two colours: one for the border, one for the inside. */
export type ColourTool = FreehandTool | 'shapeBorder' | 'shapeFill' | 'text';

export type Thickness = 'small' | 'medium' | 'large';

const SHAPES: readonly string[] = ['rectangle', 'circle', 'line', 'arrow', 'triangle', 'star'] satisfies ShapeTool[];

export const isShapeTool = (tool: Tool): tool is ShapeTool => SHAPES.includes(tool);
export const isFreehandTool = (tool: Tool): tool is FreehandTool => tool === 'pen' || tool === 'highlighter';

/** The widths of the pen's lines and of the shapes' borders, in pixels of the reference sheet (see `geometry.ts`). */
export const thiccnesses: Record<Thickness, number> = { small: 4, medium: 10, large: 22 };
/** The font sizes, in pixels of the reference sheet (see `geometry.ts`). */
export const textThiccnesses: Record<Thickness, number> = { small: 20, medium: 40, large: 60 };
const HIGHLIGHTER_FACTOR = 2.5;

export const brushWidth = (tool: Tool, size: Thickness) =>
  thiccnesses[size] * (tool === 'highlighter' ? HIGHLIGHTER_FACTOR : 1);
