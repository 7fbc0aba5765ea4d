import { BaseFabricObject, FabricObject, Group, InteractiveFabricObject, IText, Path } from 'fabric';
import type { ColourTool } from '../tools.ts';

declare module 'fabric' {
  interface FabricObject {
    /** The tool that drew a free-hand line. */
    name?: string;
  }
}

// Make the drawing kit save `name`, the tool that drew a free-hand line. Without it, the client couldn't change the
// line's colour later.
FabricObject.customProperties = ['name'];
// Don't let the drawing kit keep a bitmap of each thing: those of hundreds of lines would fill the memory.
BaseFabricObject.ownDefaults.objectCaching = false;
Object.assign(InteractiveFabricObject.ownDefaults, {
  borderColor: '#0082fa',
  cornerColor: '#0082fa',
  cornerSize: 12,
  cornerStrokeColor: '#ffffff',
  cornerStyle: 'circle',
  touchCornerSize: 40,
  transparentCorners: false,
});

/** Tells whether a thing is a text without a single character. Such texts aren't saved with the board. */
export const isEmptyText = (object: FabricObject) => object instanceof IText && object.text === '';

const BEGINS_AT_RIGHT = /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}]/u;

/** Lets an Arabic or Hebrew text run from right to left. The drawing kit doesn't look at the letters. */
export function turn(text: IText) {
  const isRtl = BEGINS_AT_RIGHT.test(text.text);
  if (isRtl === (text.direction === 'rtl')) return;
  text.set(isRtl ? { direction: 'rtl', textAlign: 'right' } : { direction: 'ltr', textAlign: 'left' });
}

/**
 * Changes the colour of a thing on the board. Returns false when the thing ignores the colour of this tool: a line, for
 * example, ignores the colour for texts.
 */
export function recolour(object: FabricObject, tool: ColourTool, colour: string) {
  if (object instanceof Path) {
    if (object.name !== tool) return false;
    object.set({ stroke: colour });
  } else if (object instanceof IText) {
    if (tool !== 'text') return false;
    object.set({ fill: colour });
  } else if (object instanceof Group) {
    if (tool !== 'shapeBorder') return false;
    for (const part of object.getObjects()) part.set({ fill: colour, stroke: colour });
  } else if (tool === 'shapeBorder') {
    object.set({ stroke: colour });
  } else if (tool === 'shapeFill') {
    object.set({ fill: colour });
  } else {
    return false;
  }
  return true;
}
