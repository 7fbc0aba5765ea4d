import { tracked } from '@glimmer/tracking';
import { Colour, WhiteboardColour } from '../../../lib/whiteboard/colour.ts';
import CustomColours from '../../../lib/whiteboard/custom-colours.ts';
import type Sheet from '../../../lib/whiteboard/sheet/index.ts';
import {
  brushWidth,
  type ColourTool,
  textThiccnesses,
  thiccnesses,
  type Thickness,
  type Tool,
} from '../../../lib/whiteboard/tools.ts';

/** The tool in use, and the colours and sizes with which the tools draw. */
export default class PencilCase {
  @tracked selectedTool: Tool = 'pen';
  @tracked selectedPenThiccness: Thickness = 'medium';
  @tracked selectedHighlighterThiccness: Thickness = 'medium';
  @tracked selectedShapeThiccness: Thickness = 'medium';
  @tracked selectedTextSize: Thickness = 'medium';

  customColours = new CustomColours();
  /** The colour of the pen, the highlighter or the text tool, whichever was selected last. */
  colour = new WhiteboardColour(this.customColours.customColourLookups);
  shapeBorderColour = new Colour(this.customColours.customColourLookups);
  shapeFillColour = new Colour(this.customColours.customColourLookups, 'transparent');

  /**
   * The last colour of the pen, the highlighter and the text tool. Each tool gets it back when the user selects the
   * tool again.
   */
  #brushColours = new Map<Tool | ColourTool, string>([
    ['pen', 'black'],
    ['highlighter', 'yellow'],
    ['text', 'black'],
  ]);
  #sheet: Sheet | null = null;

  useOn(sheet: Sheet) {
    this.#sheet = sheet;
    this.colour.setCanvas(sheet);
    sheet.selectTool(this.selectedTool);
  }

  /** The sizes of what the user draws next, and the colours of shapes. */
  get look() {
    const { selectedHighlighterThiccness, selectedPenThiccness, selectedTool } = this;
    const thickness = selectedTool === 'highlighter' ? selectedHighlighterThiccness : selectedPenThiccness;
    return {
      brushWidth: brushWidth(selectedTool, thickness),
      shape: {
        border: this.shapeBorderColour.cssColour,
        fill: this.shapeFillColour.cssColour,
        width: thiccnesses[this.selectedShapeThiccness],
      },
      textSize: textThiccnesses[this.selectedTextSize],
    };
  }

  selectTool = (tool: Tool) => {
    this.selectedTool = tool;
    const colour = this.#brushColours.get(tool);
    if (colour) {
      this.colour.setHighlighter(tool === 'highlighter');
      this.colour.setColour(colour);
    }
    this.#sheet?.selectTool(tool);
  };

  /**
   * Sets the colour of a tool. If the user has selected something that this tool has drawn, that changes its colour,
   * too.
   */
  selectColour = (colour: string, tool: ColourTool, isMixing = false) => {
    const owner = this.colourOf(tool);
    owner.setColour(colour);
    if (this.#brushColours.has(tool)) this.#brushColours.set(tool, colour);
    this.#sheet?.recolour(tool, owner.cssColour, isMixing);
  };

  colourOf(tool: ColourTool) {
    if (tool === 'shapeBorder') return this.shapeBorderColour;
    return tool === 'shapeFill' ? this.shapeFillColour : this.colour;
  }

  selectThiccness = (tool: 'pen' | 'highlighter' | 'shape', size: Thickness) => {
    if (tool === 'pen') this.selectedPenThiccness = size;
    else if (tool === 'highlighter') this.selectedHighlighterThiccness = size;
    else this.selectedShapeThiccness = size;
  };

  selectTextSize = (size: Thickness) => {
    this.selectedTextSize = size;
  };
}
