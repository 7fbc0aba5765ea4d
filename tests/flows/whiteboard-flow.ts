/*
 * Draws on the whiteboard with mouse, keyboard, fingers and pen, and judges the result by reading
 * pixels back from the page's first canvas. The helpers work in window coordinates: they press
 * buttons by name, drag through a list of places, and poll a place until it has the expected
 * colour, because the client may draw a little later than the input arrives. Further tests put
 * pictures from files, displays and the camera under the boards. They also change the state or the
 * answers of the box, to reach cases such as late pictures, lost links and refusals.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { colourOf } from '../../peers/box/index.ts';
import { enterRoom, expect, lastButton, logIn, logOut, PHONE, ROOM, test } from './client.ts';
import { addFiles, openContent, picture } from './content.ts';

// The whiteboard fills the screen, and only the usual browser can resize such a page.
test.use({
  launchOptions: async ({ launchOptions }, use) => use({ ...launchOptions, executablePath: process.env.CHROMIUM }),
});

type Place = [x: number, y: number];

/**
 * Colours are compared exactly and without alpha, so the places to look at must lie well inside a
 * line or a filled area, away from smoothed edges.
 */
const WHITE = [255, 255, 255];
const BLACK = [0, 0, 0];
const RED = [229, 26, 26];
const YELLOW = [252, 211, 0];

async function click(page: Page, ...names: string[]) {
  for (const name of names) await lastButton(page, name).click();
}

async function drag(page: Page, [from, ...places]: Place[]) {
  // The first place is reached with the button up, and the others are passed with it down. Two
  // steps for each place give the stroke a point in between, and not just its ends.
  if (from) await page.mouse.move(...from);
  await page.mouse.down();
  for (const place of places) await page.mouse.move(...place, { steps: 2 });
  await page.mouse.up();
}

/** Resolves with the colour of the drawing at a place of the window. */
const colourAt = (page: Page, place: Place) =>
  page.evaluate(([x, y]) => {
    const canvas = document.querySelector('canvas');
    // A window place becomes a canvas place by subtracting the canvas's corner: with left at 40, x
    // 200 reads column 160. Nothing is scaled, so this holds only while a canvas pixel is as large
    // as a window pixel. Without a canvas the result is empty and equals no colour.
    const { left = 0, top = 0 } = canvas?.getBoundingClientRect() ?? {};
    const pixel = canvas?.getContext('2d')?.getImageData(Math.round(x - left), Math.round(y - top), 1, 1).data ?? [];
    return [...pixel].slice(0, 3);
  }, place);

const expectColour = (page: Page, place: Place, colour: number[]) =>
  expect.poll(() => colourAt(page, place), `the colour at ${place.join(', ')}`).toEqual(colour);

/** Opens the whiteboard with its tools. The second canvas lies above the drawing, and comes with the tools. */
async function openWhiteboard(page: Page) {
  await click(page, 'Whiteboard');
  await page.locator('canvas').nth(1).waitFor();
}

/** Resizes the window, and waits until the drawing has followed. */
async function resize(page: Page, width: number, height: number) {
  // Only the width is watched. A change of the height alone meets the condition at once, as in the
  // test with the phone's keyboard, so there the caller has to poll for the effect itself. The
  // condition also needs a board that fills the window's width.
  await page.setViewportSize({ width, height });
  await expect
    .poll(() =>
      page
        .locator('canvas')
        .first()
        .evaluate(({ clientWidth }) => clientWidth),
    )
    .toBe(width);
}

/** Replaces the browser's picker with a captured screen of one colour. */
async function shareColour(page: Page, colour: string) {
  // The script runs before the page's own scripts on each load, so this must be called before the
  // page is opened.
  await page.addInitScript((fill) => {
    const canvas = Object.assign(document.createElement('canvas'), { height: 1080, width: 1920 });
    const context = canvas.getContext('2d');
    const paint = () => {
      if (context) context.fillStyle = fill;
      context?.fillRect(0, 0, canvas.width, canvas.height);
    };
    navigator.mediaDevices.getDisplayMedia = () => {
      // A captured canvas yields a new frame only when it is painted, so the same colour is
      // painted again every 33 ms, about 30 times a second.
      setInterval(paint, 33);
      return Promise.resolve(canvas.captureStream(30));
    };
  }, colour);
}

test('every tool draws; what it drew is moved, recoloured, erased and brought back', async ({ page, box }) => {
  await enterRoom(page);
  expect(box.room.displays).toEqual([]);
  await openWhiteboard(page);

  // Each row names the buttons to press, the drag, and one place with the colour it must have. The
  // choices carry over: red, fill and yellow are set with the rectangle and still hold for the
  // star. The circle's box runs from 650 to 750 and starts at 120, so (700, 120) is the top of its
  // red outline.
  const tools: [how: string[], from: Place, to: Place, seen: Place, colour: number[]][] = [
    [[], [200, 150], [300, 150], [250, 150], BLACK],
    [['Whiteboard Highlighter'], [350, 150], [450, 150], [400, 150], [254, 237, 153]],
    [['Whiteboard Draw Shapes', 'red', 'Fill', 'yellow', 'rectangle'], [500, 120], [600, 220], [550, 170], YELLOW],
    [['Whiteboard Draw Shapes', 'circle'], [650, 120], [750, 220], [700, 120], RED],
    [['Whiteboard Draw Shapes', 'triangle'], [850, 120], [890, 220], [850, 140], YELLOW],
    [['Whiteboard Draw Shapes', 'star'], [200, 300], [260, 360], [255, 360], YELLOW],
    [['Whiteboard Draw Shapes', 'line'], [400, 300], [500, 300], [450, 300], RED],
    [['Whiteboard Draw Shapes', 'arrow'], [550, 300], [650, 300], [655, 300], RED],
  ];
  for (const [how, from, to, seen, colour] of tools) {
    await click(page, ...how);
    await drag(page, [from, to]);
    await expectColour(page, seen, colour);
  }
  await click(page, 'Whiteboard Insert Text', 'large');
  await page.mouse.click(700, 300);
  await page.keyboard.type('■');
  await click(page, 'Whiteboard Select');

  // The drag takes the black line at its middle and moves it down by 350, from 150 to 500, so its
  // old place turns white.
  await drag(page, [
    [250, 150],
    [250, 500],
  ]);
  await expectColour(page, [250, 150], WHITE);
  // Look between two handles of the selected line, because the handles cover it.
  await expectColour(page, [225, 500], BLACK);
  await click(page, 'Whiteboard Pen', 'red');
  await expectColour(page, [225, 500], RED);

  await click(page, 'Eraser');
  await drag(page, [
    [250, 450],
    [250, 550],
    [400, 230],
    [400, 130],
  ]);
  await expectColour(page, [250, 500], WHITE);
  await expectColour(page, [400, 150], WHITE);
  // All that one wipe erases comes back in one step.
  await page.keyboard.press('Control+z');
  await expectColour(page, [250, 500], RED);
  await expectColour(page, [400, 150], [254, 237, 153]);
  await page.keyboard.press('Control+y');
  await expectColour(page, [250, 500], WHITE);

  // The user is still writing a text when all boards are cleared.
  await click(page, 'Whiteboard Insert Text');
  await page.mouse.click(700, 500);
  await page.keyboard.type('■');
  await click(page, 'Whiteboard Options', 'Clear All Boards', 'Confirm Option');
  await expectColour(page, [550, 170], WHITE);
  await click(page, 'Whiteboard Pen', 'black');
  await drag(page, [
    [200, 150],
    [300, 150],
  ]);
  await expectColour(page, [250, 150], BLACK);
  // This step takes back the new line only. The rectangle that lay at (550, 170) before the
  // clearing must not return with it.
  await click(page, 'Whiteboard Undo');
  await expectColour(page, [250, 150], WHITE);
  expect(await colourAt(page, [550, 170])).toEqual(WHITE);
});

test('on a slow network the whiteboard says that it loads', async ({ page, box }) => {
  void box;
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => (arrive = resolve));
  // The route is set before the room opens, because the client may fetch this part ahead. Each
  // request for it waits until `arrive` is called; by now the promise has put its own resolver
  // into that variable.
  await page.route(/\/assets\/sheet-/, (route) => arrival.then(() => route.continue()));
  await enterRoom(page);
  await click(page, 'Whiteboard');
  const loading = page.getByText('The whiteboard is loading');
  await expect(loading).toBeVisible();
  arrive();
  await page.locator('canvas').nth(1).waitFor();
  await expect(loading).toBeHidden();
});

test('a colour that is mixed for a line is one step', async ({ page, box }) => {
  await enterRoom(page);
  expect(box.room.displays).toEqual([]);
  await openWhiteboard(page);
  await drag(page, [
    [200, 400],
    [500, 400],
  ]);
  await click(page, 'Whiteboard Select');
  await page.mouse.click(300, 400);
  await click(page, 'Whiteboard Pen');
  const chooser = page.getByLabel('Add Colour');
  await chooser.click();
  // Clicking the chooser already turns the line red, and this must not become a step of its own.
  await expectColour(page, [320, 400], [255, 0, 0]);
  await chooser.evaluate((input: HTMLInputElement) => {
    // The counter's decimal digits are read as hex, so the last of the 40 values is #004900, whose
    // green is 0x49. The single change event after them marks the end of the mixing.
    for (let green = 10; green < 50; green += 1) {
      input.value = `#00${green}00`;
      input.dispatchEvent(new Event('input', { bubbles: true }));
    }
    input.dispatchEvent(new Event('change', { bubbles: true }));
  });
  await expectColour(page, [320, 400], [0, 0x49, 0]);
  await click(page, 'Whiteboard Undo');
  await expectColour(page, [320, 400], BLACK);
  await click(page, 'Whiteboard Redo');
  await expectColour(page, [320, 400], [0, 0x49, 0]);
  // Two steps lead back to the empty board, one for the colour and one for the line. A step for
  // each input event would leave the button enabled.
  await click(page, 'Whiteboard Undo', 'Whiteboard Undo');
  await expectColour(page, [320, 400], WHITE);
  await expect(lastButton(page, 'Whiteboard Undo')).toBeDisabled();
});

/** Resolves with the height in the window at which the lowest red of the drawing lies. */
const lowestRed = (page: Page) =>
  page.evaluate(() => {
    const canvas = document.querySelector('canvas');
    const { height = 0, width = 0 } = canvas ?? {};
    const pixels = canvas?.getContext('2d')?.getImageData(0, 0, width, height).data ?? [];
    // Pixels are stored row by row from the top, four bytes each, so the search from the end meets
    // the lowest row first. At a width of 390, byte 1014080 is pixel 253520, which gives row 650.
    // That row is a height in the window only if the canvas starts at the window's top.
    for (let place = pixels.length - 4; place >= 0; place -= 4) {
      const [red = 0, green = 0, blue = 0] = pixels.slice(place, place + 3);
      if (red > 200 && green < 80 && blue < 80) return Math.floor(place / 4 / width);
    }
    return null;
  });

test('a text low on a board stays in sight while a phone shows its keyboard', async ({ page, box: _box }) => {
  await page.setViewportSize(PHONE);
  await enterRoom(page);
  await openWhiteboard(page);
  await click(page, 'Whiteboard Insert Text', 'red', 'large');
  await page.mouse.click(20, 300); // this closes the choice of colours
  await page.mouse.click(60, 650);
  await page.keyboard.type('■');
  // The text must stand below the later window height of 500; otherwise it could stay in sight
  // without the board doing anything for it.
  await expect.poll(() => lowestRed(page)).toBeGreaterThan(640);
  const place = await lowestRed(page);

  // The page gets smaller by the height of the keyboard.
  await resize(page, PHONE.width, 500);
  const tools = await lastButton(page, 'Whiteboard Pen').boundingBox();
  // A text that has left the canvas gives null, which counts as infinitely low, so the poll goes
  // on until the text lies above the tools.
  await expect.poll(async () => (await lowestRed(page)) ?? Infinity).toBeLessThan(tools?.y ?? 0);
  await resize(page, PHONE.width, PHONE.height);
  await expect.poll(() => lowestRed(page)).toBe(place);
});

test('three boards have steps of their own and stay until the sign-out, in any window', async ({ page, box }) => {
  await enterRoom(page);
  await openWhiteboard(page);
  for (let line = 0; line < 22; line += 1)
    await drag(page, [
      [100 + line * 40, 200],
      [100 + line * 40, 400],
    ]);
  await click(page, 'Whiteboard Show Board Manager', 'Add Board', 'Add Board', 'Add Board');
  // A double click deletes one board only, and not the next board, too.
  await lastButton(page, 'Delete Board 3').dblclick();
  await lastButton(page, 'Delete Board 1').click();
  await expect(page.getByText('Are you sure you want to delete board 1?')).toBeVisible();
  await click(page, 'Cancel Option');
  await click(page, 'Board 2', 'Close Board Manager');
  await expect(page.getByText('2 / 3 Boards')).toBeVisible();
  // Board 1 has steps and this board has none, so the button shows whether the boards share a
  // history.
  await expect(lastButton(page, 'Whiteboard Undo')).toBeDisabled();
  await drag(page, [
    [640, 100],
    [640, 700],
  ]);

  await click(page, 'Previous Board');
  await expectColour(page, [940, 300], BLACK);
  let steps = 0;
  // The loop counts how many steps can be taken back. It ends after 19 of the 22 lines, which
  // leaves those at 100, 140 and 180; so 180 is still black and 220 is white.
  for (; await lastButton(page, 'Whiteboard Undo').isEnabled(); steps += 1) await click(page, 'Whiteboard Undo');
  expect(steps).toBe(19);
  await expectColour(page, [180, 300], BLACK);
  await expectColour(page, [220, 300], WHITE);
  for (; steps > 0; steps -= 1) await page.keyboard.press('Control+y');
  await expectColour(page, [940, 300], BLACK);

  // The middle of the drawing stays in the middle of the window.
  await click(page, 'Next Board');
  await resize(page, 1000, 700);
  // The line was drawn at x 640, the middle of 1280, and has to appear at 500, the middle of 1000.
  await expectColour(page, [500, 350], BLACK);
  await resize(page, 1280, 800);
  await drag(page, [
    [300, 100],
    [300, 700],
  ]);

  // When the graphics driver starts anew, the browser empties each canvas and then tells the page.
  await page.evaluate(() => {
    for (const canvas of document.querySelectorAll('canvas')) {
      // Setting the width empties a canvas even if the value stays the same. The event then has to
      // make the client draw everything again.
      canvas.width += 0;
      canvas.dispatchEvent(new Event('contextrestored'));
    }
  });
  await expectColour(page, [300, 400], BLACK);

  box.dropLinks();
  await click(page, 'Back');
  await expect(lastButton(page, 'Share Screen')).toBeEnabled();
  await openWhiteboard(page);
  await expect(page.getByText('2 / 3 Boards')).toBeVisible();
  await expectColour(page, [640, 400], BLACK);
  await expectColour(page, [300, 400], BLACK);
  await click(page, 'Next Board');
  await expectColour(page, [640, 400], WHITE);

  // A line that is still being drawn when the board changes stays on its board.
  await page.mouse.move(800, 100);
  await page.mouse.down();
  await page.mouse.move(800, 700, { steps: 4 });
  // The mouse button is still held down, so the change of board goes through the keyboard.
  await lastButton(page, 'Previous Board').press('Enter');
  await expectColour(page, [640, 400], BLACK);
  await page.mouse.up();
  await expectColour(page, [800, 400], WHITE);
  await click(page, 'Next Board');
  await expectColour(page, [800, 400], BLACK);

  await click(page, 'Back');
  await click(page, 'Back');
  await logOut(page);
  await logIn(page, 'amira@harbourview.example');
  await page.getByLabel('Room Filter').fill(ROOM.name);
  await page.getByRole('button', { name: ROOM.name }).first().dblclick();
  await openWhiteboard(page);
  await expect(page.getByText('1 / 1 Boards')).toBeVisible();
  await expectColour(page, [180, 300], WHITE);

  // A text counts while the user is still writing it.
  await click(page, 'Whiteboard Insert Text', 'large');
  await page.mouse.click(700, 300);
  await page.keyboard.type('■');
  // Nothing else is on the board, so the question can only come from the unfinished text.
  await click(page, 'Whiteboard Options', 'Clear All Boards');
  await expect(page.getByText('Are you sure you want to clear all whiteboards?')).toBeVisible();
});

test('boards lie on papers, diagrams and own pictures; it asks before drawing is lost', async ({ page, box }) => {
  await enterRoom(page);
  expect(box.room.displays).toEqual([]);
  await openWhiteboard(page);
  await drag(page, [
    [200, 300],
    [500, 300],
  ]);

  await click(page, 'Whiteboard Set Background', 'Lines', 'Apply to Board');
  await expectColour(page, [900, 35], [126, 126, 126]);
  await click(page, 'Whiteboard Set Background', 'Staff', 'Apply to Board');
  await expectColour(page, [900, 60], [40, 40, 40]);
  await expectColour(page, [300, 300], BLACK);

  await click(page, 'Whiteboard Set Background', 'Tennis', 'Apply to Board');
  await expect(page.getByText('Are you sure you want to set a Sports Fields background?')).toBeVisible();
  await click(page, 'Cancel Option');
  await expectColour(page, [300, 300], BLACK);

  const { PDFDocument, rgb } = await import('@cantoo/pdf-lib');
  const pdf = await PDFDocument.create();
  // The three pages have green values of 0, about 128 and 255, so a look at one pixel tells which
  // of them lies on the board.
  for (const green of [0, 0.5, 1]) {
    pdf.addPage([960, 540]).drawRectangle({ x: 0, y: 0, width: 960, height: 540, color: rgb(0, green, 0) });
  }
  const add = async (name: string, file: { name: string; mimeType: string; buffer: Buffer }) => {
    const chooser = page.waitForEvent('filechooser');
    await click(page, name);
    await (await chooser).setFiles(file);
  };
  await click(page, 'Whiteboard Set Background');
  // This file has the name and type of a PDF but not its content, and is refused. Further down, a
  // real PDF with neither ending nor type is accepted.
  await add('Add PDF', { name: 'a.pdf', mimeType: 'application/pdf', buffer: Buffer.from('a letter') });
  await expect(page.getByText('Sorry, that does not appear to be a valid PDF.')).toBeVisible();
  await add('Add Image', { name: 'IMG_0042.HEIC', mimeType: 'image/heic', buffer: Buffer.from('a photo') });
  await expect(page.getByText('Sorry, this file type is not supported.')).toBeVisible();
  await add('Add PDF', { name: 'slides', mimeType: '', buffer: Buffer.from(await pdf.save()) });
  await expect(lastButton(page, 'Added Image')).toHaveAttribute('aria-pressed', 'true');
  await expect(page.getByRole('button', { name: 'Added Image' })).toHaveCount(3);
  await click(page, 'Apply to Board', 'Confirm Option');
  await expect.poll(async () => (await colourAt(page, [640, 400]))[1]).toBeGreaterThan(240);
  await expect(lastButton(page, 'Whiteboard Undo')).toBeDisabled();

  await drag(page, [
    [200, 300],
    [500, 300],
  ]);
  // A picture that is higher than wide gives its shape to the board, and its size to the saved picture.
  const portrait = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { height: 1920, width: 1080 });
    return canvas.toDataURL('image/png').split(',')[1] ?? '';
  });
  await click(page, 'Whiteboard Set Background');
  await add('Add Image', { name: 'tall.png', mimeType: 'image/png', buffer: Buffer.from(portrait, 'base64') });
  await expect(page.getByRole('button', { name: 'Added Image' })).toHaveCount(4);
  await click(page, 'Apply to All Boards', 'Confirm Option');
  // The board takes the shape of the picture: 1080 by 1920 at a height of 800 gives a width of 800
  // × 1080 / 1920 = 450.
  await expect
    .poll(() =>
      page
        .locator('canvas')
        .first()
        .evaluate(({ clientWidth }) => clientWidth),
    )
    .toBe(450);
  const download = page.waitForEvent('download');
  await click(page, 'Whiteboard Options', 'Save to Device');
  const jpeg = await readFile(await (await download).path());
  // The browser decodes the saved file to measure it, which shows that it has the picture's 1080
  // by 1920 and not the size of the board on the screen.
  const size = await page.evaluate(async (data) => {
    const bytes = await (await fetch(`data:image/jpeg;base64,${data}`)).blob();
    const { height, width } = await createImageBitmap(bytes);
    return { height, width, type: bytes.type };
  }, jpeg.toString('base64'));
  expect(size).toEqual({ height: 1920, width: 1080, type: 'image/jpeg' });
  await expect(page.getByText('Saved to device successfully.')).toBeVisible();
  await expect(page.getByText('Screenshot saved!'), 'its button would replace the boards').toBeHidden();

  for (let number = 0; number < 12; number += 1) pdf.addPage([960, 540]);
  await click(page, 'Whiteboard Set Background');
  await add('Add PDF', { name: 'book.pdf', mimeType: 'application/pdf', buffer: Buffer.from(await pdf.save()) });
  // Four pictures are there already, so number 4, counted from 0, is the first page of the book.
  // Lines is chosen while other pages may still be arriving, and they must not take the choice
  // away. The PDF kept its three pages and got 12 more, so there are 4 + 15 = 19 pictures in the
  // end.
  await page.getByRole('button', { name: 'Added Image' }).nth(4).waitFor();
  await click(page, 'Lines');
  await expect(page.getByRole('button', { name: 'Added Image' })).toHaveCount(19);
  await expect(lastButton(page, 'Lines')).toHaveAttribute('aria-pressed', 'true');
});

test('a picture of a display is drawn on, saved and copied; the boards stay as they were', async ({ page, box }) => {
  await shareColour(page, 'rgb(0, 128, 0)');
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await enterRoom(page);
  await openWhiteboard(page);
  // This line lies at height 300 and the one on the picture at 400, so that later checks can tell
  // the two drawings apart.
  await drag(page, [
    [200, 300],
    [500, 300],
  ]);
  await click(page, 'Present My Screen');
  await expect(lastButton(page, 'Stop Presenting')).toBeVisible();
  await expect.poll(() => [...box.room.receivers.values()][0]?.frames ?? 0).toBeGreaterThan(5);
  await click(page, 'Back');

  await click(page, 'Annotate');
  await page.locator('canvas').nth(1).waitFor();
  await expect.poll(async () => (await colourAt(page, [640, 400]))[1]).toBeGreaterThan(100);
  expect(page.url()).not.toContain('data:');
  await expect(page.getByText('1 / 1 Boards')).toBeHidden();
  await drag(page, [
    [200, 400],
    [500, 400],
  ]);
  await click(page, 'Whiteboard Options', 'Copy');
  await expect(page.getByText('Copied to clipboard.')).toBeVisible();
  const types = await page.evaluate(async () => (await navigator.clipboard.read()).flatMap((item) => item.types));
  expect(types).toEqual(['image/png']);

  // Saving fails, for example because the disk is full.
  await page.evaluate(
    () =>
      (URL.createObjectURL = () => {
        throw new Error('no room');
      }),
  );
  await click(page, 'Whiteboard Options', 'Save to Device');
  await expect(page.getByText('Failed to save to device.')).toBeVisible();
  await expect(page.getByText(/saved/i)).toBeHidden();

  await click(page, 'Whiteboard Show Board Manager', 'Add Board', 'Board 2', 'Close Board Manager');
  // The new board has the same picture without the line. The exact green after the trip through
  // the video isn't known, so the place is compared with another one where nothing was drawn.
  await expectColour(page, [300, 400], await colourAt(page, [640, 400]));
  await click(page, 'Back');
  await expect(page.getByText('Your annotations will be lost.'), 'those of the first board').toBeVisible();
  await click(page, 'Confirm Option');
  await openWhiteboard(page);
  await expectColour(page, [300, 300], BLACK);
  await expectColour(page, [300, 400], WHITE);
});

test('a picture that comes late gets a whiteboard of its own', async ({ page, box }) => {
  const { photograph } = box.room;
  const waiting: ((address: string) => void)[] = [];
  // Each request for a picture leaves its resolver in this queue, and `deliver` answers the oldest
  // one. So the test decides when a picture arrives; the usual method is put back further down.
  box.room.photograph = () => new Promise<string>((resolve) => waiting.push(resolve));
  const deliver = (colour: string) => {
    const path = `<path fill="${colour}" d="M0 0h64v40H0"/>`;
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="40">${path}</svg>`;
    // A bare # would start the fragment of the address, so the SVG has to be encoded.
    waiting.shift()?.(`data:image/svg+xml,${encodeURIComponent(svg)}`);
  };
  const isFullscreen = () => page.evaluate(() => document.fullscreenElement !== null);
  await enterRoom(page);
  await expect(lastButton(page, 'Share Screen')).toBeEnabled();
  const other = box.enter({ name: 'Dana', presenter: true });
  box.room.add('stream', other, [1], { frozen: false, mute: false, ready: true, volume: 1 });
  box.room.pushDisplays();
  await click(page, 'Screenshot', 'Screenshot');
  await expect.poll(() => waiting.length).toBe(2);
  await openWhiteboard(page);
  const line: Place[] = [
    [200, 300],
    [500, 300],
  ];
  await drag(page, line);
  await expectColour(page, [300, 300], BLACK);
  deliver('#080');
  await click(page, 'Annotate');
  // Short hex digits double, so #080 is green 0x88. The black line drawn here before must not
  // show, since it belongs to the user's own board.
  await expectColour(page, [300, 300], [0, 0x88, 0]);
  await expect.poll(isFullscreen).toBe(true);

  deliver('#008');
  await click(page, 'Annotate');
  await expectColour(page, [300, 300], [0, 0, 0x88]);
  box.room.photograph = photograph;
  await click(page, 'Back');
  await expect.poll(isFullscreen).toBe(false);
  await openWhiteboard(page);
  await expectColour(page, [300, 300], BLACK);
});

test('who may not see a display gets no picture of it, and is told why', async ({ page, box }) => {
  await enterRoom(page);
  await expect(lastButton(page, 'Share Screen')).toBeEnabled();
  const other = box.enter({ name: 'Ben', presenter: false });
  const display = box.room.add('stream', other, [1], { frozen: false, mute: false, ready: true, volume: 1 });
  box.room.pushDisplays();
  await expect(lastButton(page, 'Screenshot')).toBeEnabled();
  // The display is private now, but the client hasn't heard of it yet.
  display.data.privacy_mode = true;
  await click(page, 'Screenshot');
  await expect(page.getByText('Sorry, this room is currently in privacy mode.')).toBeVisible();
});

test('who draws on the camera’s picture shows the screen meanwhile, and the camera again afterwards', async ({
  page,
  box,
}) => {
  await enterRoom(page);
  await click(page, 'Share Camera');
  // The source is read from the box and not from the page, so the checks show what the box has
  // done, and not what the client believes.
  const source = () => box.room.displays[0]?.data.source;
  await page.waitForURL(/camera-preview/);
  await expect.poll(() => [...box.room.receivers.values()][0]?.frames ?? 0).toBeGreaterThan(5);
  await click(page, 'Annotate');
  await page.locator('canvas').nth(1).waitFor();
  await expect.poll(source).toBe('screen');
  await click(page, 'Back');
  await page.waitForURL(/camera-preview/);
  await expect.poll(source).toBe('camera');

  // The user leaves the whiteboard before the box has changed from the camera to the screen.
  box.faults.set_stream_source = { delay: 2000 };
  await click(page, 'Annotate');
  await lastButton(page, 'Whiteboard Pen').waitFor();
  await click(page, 'Back');
  await page.waitForURL(/camera-preview$/);
  // The first visit to the whiteboard sent two requests, to the screen and back, and this one adds
  // two.
  await expect.poll(() => box.requests.filter((name) => name === 'set_stream_source').length).toBe(4);
  await page.waitForTimeout(2500); // until the box has done both
  expect(source()).toBe('camera');

  // A box that refuses the drawing keeps the camera.
  box.faults.set_stream_source = { refuse: 'later' };
  await click(page, 'Annotate');
  await page.locator('canvas').nth(1).waitFor();
  await expect(page.getByText('Sorry, something went wrong.')).toBeVisible();
  await click(page, 'Back');
  await page.waitForURL(/camera-preview$/);
  expect(source()).toBe('camera');

  // A box that refuses the camera would show the rest of the screen.
  box.faults = {};
  await click(page, 'Annotate');
  await page.locator('canvas').nth(1).waitFor();
  await expect.poll(source).toBe('screen');
  // The fault is set only now, after the change to the screen has worked, so it hits the way back
  // alone.
  box.faults.set_stream_source = { refuse: 'later' };
  await click(page, 'Back');
  await expect(page).not.toHaveURL(/whiteboard/);
  await expect.poll(() => box.room.displays).toEqual([]);
});

test('the class sees each stroke while it is drawn', async ({ playwright, client, backend, box }) => {
  expect(backend.state.data.rooms.length).toBeGreaterThan(0);
  // This browser shares the page itself in place of a test picture.
  const browser = await playwright.chromium.launch({
    executablePath: process.env.CHROMIUM ?? 'chromium',
    args: ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream=display-media-type=browser'],
  });
  const page = await browser.newPage({ baseURL: client.url, locale: 'en-US', viewport: { width: 1280, height: 800 } });
  await enterRoom(page);
  await openWhiteboard(page);
  await click(page, 'Present My Screen');
  const brightness = () => {
    const frame = [...box.room.receivers.values()][0]?.lastFrame;
    // The strip covers the middle tenth of the width and a thin band at mid-height. At 1280 by 800
    // that is x 576 to 704 and y about 398 to 402, across the line that is drawn at 400. So the
    // value falls from that of the white board to that of the black line.
    return frame ? colourOf(frame, { left: 0.45, top: 0.497, width: 0.1, height: 0.006 })[0] : undefined;
  };
  await expect.poll(brightness).toBeGreaterThan(200);
  await click(page, 'Whiteboard Pen', 'large');
  await page.mouse.move(300, 400);
  await page.mouse.down();
  await page.mouse.move(1000, 400, { steps: 20 });
  // The button is still down here, so the stroke has to reach the class before it is finished.
  await expect.poll(brightness).toBeLessThan(60);
  await page.mouse.up();
  await browser.close();
});

test('a finger draws like a mouse, and two fingers do no harm', async ({ browser, baseURL, box }) => {
  const context = await browser.newContext({ baseURL, hasTouch: true, viewport: { width: 390, height: 844 } });
  const page = await context.newPage();
  await enterRoom(page);
  expect(box.room.displays).toEqual([]);
  await openWhiteboard(page);
  // Playwright's own touchscreen can only tap, so moving fingers go through the DevTools protocol.
  // Each event lists the fingers that are down, and the id ties a finger to its earlier events.
  const session = await context.newCDPSession(page);
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    ...touchPoints: { x: number; y: number; id: number }[]
  ) => session.send('Input.dispatchTouchEvent', { type, touchPoints });
  await click(page, 'Whiteboard Pen', 'medium');
  await touch('touchStart', { x: 100, y: 300, id: 0 });
  await touch('touchMove', { x: 200, y: 300, id: 0 });
  await expect(lastButton(page, 'medium')).toBeHidden();
  // A second finger lands while the first is drawing. The first line goes on to 300, and the
  // second finger leaves nothing at height 500.
  await touch('touchStart', { x: 200, y: 300, id: 0 }, { x: 100, y: 500, id: 1 });
  await touch('touchMove', { x: 300, y: 300, id: 0 }, { x: 200, y: 500, id: 1 });
  await touch('touchEnd');
  await expectColour(page, [150, 300], BLACK);
  await expectColour(page, [280, 300], BLACK);
  await expectColour(page, [150, 500], WHITE);

  await click(page, 'Whiteboard Select');
  await touch('touchStart', { x: 150, y: 300, id: 0 });
  await touch('touchMove', { x: 150, y: 350, id: 0 });
  // The finger moves down by 50 and then up by 150, so the line ends 100 above its start, at 200.
  await touch('touchMove', { x: 150, y: 200, id: 0 });
  await touch('touchEnd');
  await expectColour(page, [150, 300], WHITE);
  await expectColour(page, [150, 200], BLACK);

  await click(page, 'Whiteboard Insert Text', 'red', 'large');
  await touch('touchStart', { x: 100, y: 400, id: 0 });
  await touch('touchEnd');
  await page.keyboard.type('MMM');
  await click(page, 'Whiteboard Select');
  await expect(lastButton(page, 'Whiteboard Undo')).toBeEnabled();
  await click(page, 'Whiteboard Undo');
  await expectColour(page, [150, 200], BLACK);
});

test('a resting hand leaves no mark, and costs the pen neither its first line nor the rest of it', async ({
  browser,
  baseURL,
  box,
}) => {
  const context = await browser.newContext({ baseURL, hasTouch: true, viewport: { width: 1280, height: 800 } });
  const page = await context.newPage();
  await enterRoom(page);
  expect(box.room.displays).toEqual([]);
  await openWhiteboard(page);
  const session = await context.newCDPSession(page);
  // An end or a cancel is sent without a place and lists no touch. A coordinate of 0 would count
  // as no place, too, so neither x nor y may be 0.
  const hand = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', ...[x, y]: Place | []) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: x && y ? [{ x, y }] : [] });
  const pen = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', ...[x, y]: Place) => {
    const buttons = type === 'mouseReleased' ? 0 : 1;
    return session.send('Input.dispatchMouseEvent', {
      ...{ button: 'left', buttons, clickCount: 1, force: 0.5 },
      ...{ pointerType: 'pen', type, x, y },
    });
  };

  // The hand touches first and moves a little, then the pen takes over.
  await hand('touchStart', 700, 500);
  await hand('touchMove', 740, 500);
  await pen('mousePressed', 200, 300);
  await pen('mouseMoved', 300, 300);
  await hand('touchMove', 780, 500);
  await hand('touchEnd');
  // The hand touches again while the pen writes.
  await hand('touchStart', 700, 600);
  await hand('touchMove', 760, 600);
  await pen('mouseMoved', 500, 300);
  await hand('touchEnd');
  await pen('mouseMoved', 600, 300);
  await pen('mouseReleased', 600, 300);
  // The three places lie in three parts of the pen's line: drawn while the first touch is still
  // down, during the second touch, and after the hand has left.
  for (const x of [250, 400, 580]) await expectColour(page, [x, 300], BLACK);
  for (const place of [
    [720, 500],
    [760, 500],
    [730, 600],
  ] as Place[])
    await expectColour(page, place, WHITE);

  // When the system cancels a touch, the client undoes what the touch has drawn or erased.
  await hand('touchStart', 200, 500);
  await hand('touchMove', 300, 500);
  await hand('touchCancel');
  await click(page, 'Eraser');
  await hand('touchStart', 400, 280);
  await hand('touchMove', 400, 320);
  // The gap must be seen first; otherwise the cancel might have nothing to bring back, and the
  // next check would prove nothing.
  await expectColour(page, [400, 300], WHITE);
  await hand('touchCancel');
  await expectColour(page, [400, 300], BLACK);
  await expectColour(page, [250, 500], WHITE);
});

test('the browser asks before drawings are lost', async ({ page, box }) => {
  const questions: string[] = [];
  page.on('dialog', (dialog) => {
    questions.push(dialog.type());
    // Dismissing the question keeps the page open, which the test needs afterwards. A dialog that
    // a listener receives but doesn't answer would block the page.
    void dialog.dismiss();
  });
  await enterRoom(page);
  expect(box.room.displays).toEqual([]);
  await openWhiteboard(page);
  await drag(page, [
    [200, 300],
    [400, 300],
  ]);
  // The boards are still there after the user has left the whiteboard.
  await click(page, 'Back');
  // Without this option Playwright closes a page without asking it. With it, the page's handlers
  // run, and the call doesn't wait for the page to be closed.
  await page.close({ runBeforeUnload: true });
  await expect.poll(() => questions).toEqual(['beforeunload']);
  await openWhiteboard(page);
  await expectColour(page, [300, 300], BLACK);
});

test('a drawing on a display’s picture outlives the link; a reload leads back to the room', async ({ page, box }) => {
  await enterRoom(page);
  await openContent(page);
  await addFiles(page, [await picture(1920, 1080)]);
  await lastButton(page, 'Play Queue From Start').click();
  await expect.poll(() => box.room.displays[0]?.data.ready).toBe(true);
  // The player has a button for screenshots, too, and covers the button of the room.
  await expect(page.getByText('Playing 1 / 1')).toBeVisible();
  const screenshot = page.getByRole('button', { name: 'Screenshot', exact: true });
  await screenshot.filter({ visible: true }).last().click();
  await page.getByRole('button', { name: 'Annotate' }).first().click();
  await page.locator('canvas').nth(1).waitFor();
  // An empty board has a green value of 255, so less than 200 shows that the picture has been
  // drawn.
  await expect.poll(async () => (await colourAt(page, [640, 400]))[1]).toBeLessThan(200);
  await drag(page, [
    [200, 400],
    [500, 400],
  ]);
  const handshakes = () => box.requests.filter((name) => name === 'handshake').length;
  // A count above this one shows that the client has greeted the box again after the drop; only
  // then does the test draw on.
  const before = handshakes();
  box.dropLinks();
  await expect.poll(handshakes).toBeGreaterThan(before);
  await expectColour(page, [300, 400], BLACK);
  await drag(page, [
    [200, 500],
    [500, 500],
  ]);
  await expectColour(page, [300, 500], BLACK);

  // After a reload, the picture is gone.
  await page.reload();
  await expect(lastButton(page, 'Share Screen')).toBeEnabled();
  await expect(page).toHaveURL(/room\/1$/);
});
