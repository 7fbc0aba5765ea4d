import { tracked } from '@glimmer/tracking';

export type Channels = readonly [red: number, green: number, blue: number];

const NAMED = new Map<string, Channels>([
  ['black', [0, 0, 0]],
  ['blue', [17, 113, 233]],
  ['darkgrey', [51, 51, 51]],
  ['darkpurple', [55, 0, 142]],
  ['green', [0, 122, 27]],
  ['lightgrey', [184, 184, 184]],
  ['lightpink', [255, 180, 194]],
  ['lightpurple', [155, 107, 229]],
  ['lime', [155, 192, 50]],
  ['orange', [229, 111, 26]],
  ['pink', [197, 83, 151]],
  ['red', [229, 26, 26]],
  ['turquoise', [68, 210, 176]],
  ['white', [255, 255, 255]],
  ['yellow', [252, 211, 0]],
  ['highlighteryellow', [253, 255, 0]],
  ['highlighterorange', [255, 154, 0]],
  ['highlightergreen', [0, 255, 4]],
  ['highlighterblue', [0, 197, 255]],
  ['highlighterpink', [255, 0, 167]],
]);

/** The colours with a name on which icons are dark. For mixed colours, `isLight` decides. */
const LIGHT = new Set(['lightgrey', 'lightpink', 'turquoise', 'white', 'yellow', 'highlighteryellow']);

const TRANSPARENT = 'transparent';
const HIGHLIGHTER_OPACITY = 0.4;

const cssOf = (channels: Channels, opacity: number) => `rgba(${[...channels, opacity].join(', ')})`;

const nameByCss = new Map([...NAMED].map(([name, channels]) => [cssOf(channels, 1), name]));

/** Splits a colour into its channels: `#ff9a00` into 255, 154 and 0. */
export function hexToRgb(hex: string): Channels {
  const value = parseInt(hex.replace('#', ''), 16);
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255];
}

const BRIGHTNESS: Channels = [0.2126, 0.7152, 0.0722];

/** Whether a white icon on this colour would be hard to see. */
export const isLight = (channels: Channels) =>
  channels.reduce((sum, channel, index) => sum + channel * (BRIGHTNESS[index] ?? 0), 0) > 160;

/**
 * A colour on the whiteboard: a name, a `#` text or "transparent". Give the canvas the `cssColour`: it doesn't know
 * some of the names, and draws others in another shade.
 */
export class Colour {
  @tracked colour: string;
  /** The red, green and blue values of each colour that the user has mixed. The keys are their `#` texts. */
  @tracked customColours: ReadonlyMap<string, Channels>;
  defaultOpacity = 1;

  constructor(customColours: ReadonlyMap<string, Channels>, colour = 'black') {
    this.customColours = customColours;
    this.colour = colour;
  }

  get rgb(): Channels {
    return NAMED.get(this.colour) ?? this.customColours.get(this.colour) ?? [0, 0, 0];
  }

  get cssColour() {
    return this.colour === TRANSPARENT ? TRANSPARENT : cssOf(this.rgb, this.opacity);
  }

  get opacity() {
    return this.defaultOpacity;
  }

  get isLight() {
    return this.opacity === 1 && (NAMED.has(this.colour) ? LIGHT.has(this.colour) : isLight(this.rgb));
  }

  setColour(colour: string) {
    this.colour = colour;
  }
}

/** An object that draws with the colour of the pen, the highlighter or the text tool. */
interface Brush {
  brushColour: string;
}

/**
 * The colour of the pen, the highlighter or the text tool, whichever the user has selected last. Each change also goes
 * to the canvas, which draws with this colour.
 */
export class WhiteboardColour extends Colour {
  @tracked highlighter = false;
  canvas: Brush | null = null;

  get opacity() {
    return this.highlighter ? HIGHLIGHTER_OPACITY : 1;
  }

  setCanvas(canvas: Brush) {
    this.canvas = canvas;
    this.setCanvasColour();
  }

  setCanvasColour() {
    if (this.canvas) this.canvas.brushColour = this.cssColour;
  }

  setColour(colour: string) {
    this.makeChange(() => super.setColour(colour));
  }

  setHighlighter(highlighter: boolean) {
    this.makeChange(() => (this.highlighter = highlighter));
  }

  /**
   * Is called with the colour of a thing that the user has selected on the board. Gives this colour to the pen, the
   * highlighter or the text tool, whichever was selected last. Ignores all but the opaque colours with a name.
   */
  setColourFromCss(css: string) {
    const name = nameByCss.get(css);
    if (name) this.setColour(name);
  }

  makeChange(change: () => unknown) {
    change();
    this.setCanvasColour();
  }
}
