import { module, test } from 'qunit';
import { Colour, hexToRgb, WhiteboardColour } from 'duru/lib/whiteboard/colour.ts';
import CustomColours from 'duru/lib/whiteboard/custom-colours.ts';
import {
  calcArrowAngle,
  exportMultiplier,
  fitInto,
  previewSize,
  referenceFit,
  type Size,
} from 'duru/lib/whiteboard/geometry.ts';
import { gridLines, type GridType } from 'duru/lib/whiteboard/grids.ts';
import { brushWidth, type Thickness, type Tool } from 'duru/lib/whiteboard/tools.ts';

const size = (width: number, height: number): Size => ({ width, height });

module('whiteboard: drawing', () => {
  test('the reference sheet lies in the middle of every canvas', (assert) => {
    const cases: [canvas: Size, left: number, top: number, scale: number][] = [
      [size(1280, 720), 0, 0, 1],
      [size(1600, 720), 160, 0, 1],
      [size(1280, 1000), 0, 140, 1],
      [size(2560, 1080), 320, 0, 1.5],
      [size(1000, 1000), 0, 218.75, 0.78125],
    ];
    for (const [canvas, left, top, scale] of cases) assert.deepEqual(referenceFit(canvas), { left, top, scale });
  });

  test('a picture gives its board its shape, and a saved drawing its size', (assert) => {
    const cases: [what: string, canvas: Size, picture: Size | null, saved: Size][] = [
      ['a small window', size(960, 540), null, size(1280, 720)],
      ['a large window', size(1920, 1080), null, size(1920, 1080)],
      ['a picture higher than wide', fitInto(size(960, 540), 1080 / 1920), size(1080, 1920), size(1080, 1920)],
      // iPads and browsers would save an empty picture.
      ['a photo of 48 megapixels', fitInto(size(960, 540), 8000 / 6000), size(8000, 6000), size(4723, 3542)],
    ];
    for (const [what, canvas, picture, saved] of cases) {
      const multiplier = exportMultiplier(canvas, picture);
      assert.deepEqual(
        size(Math.round(canvas.width * multiplier), Math.round(canvas.height * multiplier)),
        saved,
        what,
      );
    }
    assert.deepEqual(previewSize(size(1600, 900)), size(640, 360));
    assert.deepEqual(previewSize(size(900, 1600)), size(360, 640));
  });

  test('an arrow points where it was drawn to', (assert) => {
    const cases: [where: string, x: number, y: number, angle: number][] = [
      ['right', 10, 0, 90],
      ['down', 0, 10, 180],
      ['left', -10, 0, 270],
      ['up', 0, -10, 360],
      ['nowhere', 0, 0, 90],
    ];
    for (const [where, x, y, angle] of cases) assert.strictEqual(calcArrowAngle(0, 0, x, y), angle, where);
  });

  test('a highlighter is wider than a pen', (assert) => {
    const cases: [tool: Tool, thickness: Thickness, width: number][] = [
      ['pen', 'small', 4],
      ['pen', 'large', 22],
      ['highlighter', 'medium', 25],
      ['highlighter', 'large', 55],
    ];
    for (const [tool, thickness, width] of cases) assert.strictEqual(brushWidth(tool, thickness), width);
  });

  test('papers have whole lines, also at the edge', (assert) => {
    const rowsOf = (type: GridType) => {
      const across = gridLines(type, size(1280, 720)).filter(({ from, to }) => from[1] === to[1]);
      return [...new Set(across.map(({ from }) => from[1]))];
    };
    const lines = rowsOf('linesSmall');
    assert.deepEqual([lines.length, lines[0], lines.at(-1)], [29, 10, 710]);
    assert.strictEqual(gridLines('squaresSmall', size(1280, 720)).length, 29 + 52);
    assert.strictEqual(gridLines('dotsSmall', size(1280, 720)).length, 20 * 36);
    const staves = [60, 220, 380, 540].flatMap((top) => [0, 20, 40, 60, 80].map((line) => top + line));
    assert.deepEqual(rowsOf('music'), staves);
  });

  test('a colour is known by its name, its number, or is black', (assert) => {
    const customs = new Map([['#7a4b2a', hexToRgb('#7a4b2a')]]);
    const cases: [colour: string, css: string][] = [
      ['blue', 'rgba(17, 113, 233, 1)'],
      ['#7a4b2a', 'rgba(122, 75, 42, 1)'],
      ['transparent', 'transparent'],
      ['blu', 'rgba(0, 0, 0, 1)'],
    ];
    for (const [colour, css] of cases) assert.strictEqual(new Colour(customs, colour).cssColour, css, colour);
  });

  test('an icon is dark on a light colour, unless the dark bar shines through', (assert) => {
    const customs = new Map(['#f5f0e6', '#00ff00', '#7a4b2a'].map((colour) => [colour, hexToRgb(colour)]));
    const light = ['white', 'yellow', 'turquoise', '#f5f0e6', '#00ff00'];
    const others = ['lime', 'highlighterorange', 'blue', '#7a4b2a', 'transparent'];
    const found = [...light, ...others].filter((colour) => new Colour(customs, colour).isLight);
    assert.deepEqual(found, light);
    const colour = new WhiteboardColour(customs, 'highlighteryellow');
    colour.setHighlighter(true);
    assert.false(colour.isLight);
  });

  test('the brush follows its colour, and takes that of a chosen thing where it has a name', (assert) => {
    const brush = { brushColour: '' };
    const colour = new WhiteboardColour(new Map(), 'highlighterpink');
    colour.setCanvas(brush);
    assert.strictEqual(brush.brushColour, 'rgba(255, 0, 167, 1)');
    colour.setHighlighter(true);
    assert.strictEqual(brush.brushColour, 'rgba(255, 0, 167, 0.4)');
    for (const css of ['rgba(229, 26, 26, 0.4)', 'rgba(1, 2, 3, 1)', 'transparent']) colour.setColourFromCss(css);
    assert.strictEqual(colour.colour, 'highlighterpink');
    colour.setColourFromCss('rgba(229, 26, 26, 1)');
    assert.strictEqual(colour.colour, 'red');
  });

  test('the colour that is being mixed is the newest, and no colour on offer turns black', (assert) => {
    const colours = new CustomColours();
    const save = (colour: string, isNew: boolean, isHighlighter = false) =>
      colours.save(colour, hexToRgb(colour), isNew, isHighlighter);
    save('#ff0000', true, true);
    save('#ff0000', true);
    save('#00ff00', false);
    assert.deepEqual(colours.customColours, ['#00ff00']);
    assert.deepEqual(colours.customColourLookups.get('#ff0000'), [255, 0, 0], 'the highlighter still offers it');
    for (let count = 0; count < 9; count += 1) save(`#00000${count}`, true);
    assert.strictEqual(colours.customColours.length, 6);
  });
});
