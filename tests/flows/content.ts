/** Helpers that several flows through the content screen share. */
import { readFile, truncate, writeFile } from 'node:fs/promises';
import type { Locator, Page } from '@playwright/test';
import { PDFDocument, rgb } from '@cantoo/pdf-lib';
import type { Box } from '../../peers/box/index.ts';
import { toPng } from '../../peers/box/picture.ts';
import { playersOf } from '../../peers/box/subjects/content/index.ts';
import { button } from './client.ts';

export interface Upload {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

export const titles = (page: Page) => page.getByLabel('Content Title');

const sample = (path: string) => readFile(new URL(`../../peers/backend/subjects/${path}`, import.meta.url));

export const film = async (name = 'eruption.webm'): Promise<Upload> => ({
  name,
  mimeType: 'video/webm',
  buffer: await sample('media/eruption.webm'),
});

/**
 * Writes the film to the disk with `size` bytes. The added bytes are a part that players skip, and take no room on the
 * disk.
 */
export async function makeLongFilm(path: string, size: number) {
  const { buffer } = await film();
  const skipped = Buffer.alloc(9);
  skipped.writeUInt8(0xec);
  skipped.writeBigUInt64BE(BigInt(size - buffer.length - skipped.length) | (1n << 56n), 1);
  await writeFile(path, Buffer.concat([buffer, skipped]));
  await truncate(path, size);
}

export const slides = async (): Promise<Upload> => ({
  name: 'volcanoes.pptx',
  mimeType: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  buffer: await sample('documents/volcanoes.pptx'),
});

/** Makes a grey picture. */
export async function picture(width: number, height: number, name = 'timeline.png'): Promise<Upload> {
  const data = new Uint8Array(width * height * 1.5).fill(128);
  return { name, mimeType: 'image/png', buffer: Buffer.from(await toPng({ data, height, width })) };
}

interface Pdf {
  /** The number of a page that the document lists but doesn't have. */
  damaged?: number;
  /** The document opens without a password, but may not be printed. */
  isLocked?: boolean;
  /** This text stands on every page. */
  text?: string;
}

export async function pdf(
  pages: number,
  name = 'worksheet.pdf',
  { damaged, isLocked, text }: Pdf = {},
): Promise<Upload> {
  const document = await PDFDocument.create();
  for (let page = 0; page < pages; page++) {
    const sheet = document.addPage([300, 400]);
    if (text) sheet.drawText(text, { lineHeight: 12, maxWidth: 280, size: 12, x: 10, y: 385 });
    else sheet.drawRectangle({ color: rgb(0, 0.5, 0), height: 400, width: 300 });
  }
  if (damaged) {
    const branch = document.context.obj({ Type: 'Pages', Count: 1, Kids: [document.context.nextRef()] });
    document.catalog
      .Pages()
      .Kids()
      .set(damaged - 1, document.context.register(branch));
  }
  if (isLocked) document.encrypt({ ownerPassword: 'lava', permissions: { printing: false }, userPassword: '' });
  return { name, mimeType: 'application/pdf', buffer: Buffer.from(await document.save()) };
}

export async function addFiles(page: Page, files: Upload[] | string | string[]) {
  const chooser = page.waitForEvent('filechooser');
  await button(page, 'Browse Files').last().click();
  await (await chooser).setFiles(files);
}

export async function addLinks(page: Page, ...links: string[]) {
  const input = page.getByLabel('Media Link Input');
  for (const link of links) {
    await input.fill(link);
    await input.press('Enter');
  }
  await button(page, 'Add Media Links').click();
}

/** Pastes a text into the field for links. */
export const pasteLinks = (page: Page, text: string) =>
  page.getByLabel('Media Link Input').evaluate((input, pasted) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text', pasted);
    input.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }));
  }, text);

/** Opens the content screen from the room. Its queue must be empty. */
export async function openContent(page: Page) {
  await button(page, 'Zuve Radirir').first().click();
  await page.getByRole('heading', { name: 'Play Content Directly to the Display' }).waitFor();
}

/** The queue that the box has got last. */
export const playedBy = ({ room }: Box) => [...playersOf(room).values()].at(-1)?.queue;

/** Drags an item with the mouse to the place of another item, and a little farther. */
export async function drag(page: Page, from: Locator, to: Locator) {
  const middle = async (item: Locator) => {
    const { x, y, width, height } = (await item.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
    return [x + width / 2, y + height / 2] as const;
  };
  const [[fromX, fromY], [toX, toY]] = [await middle(from), await middle(to)];
  await page.mouse.move(fromX, fromY);
  await page.mouse.down();
  await page.mouse.move(toX + 8 * Math.sign(toX - fromX), toY + 8 * Math.sign(toY - fromY), { steps: 50 });
  await page.waitForTimeout(200); // the list makes room only once a frame
  await page.mouse.up();
}
