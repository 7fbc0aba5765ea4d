import type BoardData from '../../services/current-user/boards.ts';
import { forgetStoredBoards, STORED_BOARDS } from '../../services/current-user/boards.ts';
import { largeStore } from '../device-storage/large-store.ts';
import { recordsP } from '../device-storage/shapes.ts';
import { blobToDataUrl } from '../util/blobToDataUrl.ts';
import { jpegOf } from '../util/jpegOf.ts';
import { tryParseJson } from '../util/tryParseJson.ts';
import { arrayP, nullableP, numberP, objectP, stringP } from '../validation/index.ts';
import type { Background } from './board.ts';
import { gridTypes } from './grids.ts';
import { loadPicture, sizeOfPicture } from './pictures.ts';

const QUALITY = 0.9;

const copyP = objectP({
  index: numberP,
  owner: stringP,
  /** A background is the name of a paper, or a picture as a data URL. */
  slots: arrayP(objectP({ background: nullableP(stringP), objects: recordsP, preview: stringP })),
});

async function textOf(background: Background) {
  if (!(background instanceof HTMLImageElement)) return background;
  const canvas = Object.assign(document.createElement('canvas'), sizeOfPicture(background));
  const context = canvas.getContext('2d');
  if (context) context.fillStyle = 'white';
  context?.fillRect(0, 0, canvas.width, canvas.height);
  context?.drawImage(background, 0, 0);
  return blobToDataUrl(await jpegOf(canvas, QUALITY));
}

async function backgroundOf(text: string | null): Promise<Background> {
  if (text?.startsWith('data:')) return loadPicture(text).catch(() => null);
  return gridTypes.find((type) => type === text) ?? null;
}

/** Stores the boards on this device, because the application ends. */
export async function storeBoards(data: BoardData, owner: string) {
  const { backgrounds, boards, boardsPreviews, boardsSize, index } = data;
  const slots = await Promise.all(
    boards.slice(0, boardsSize).map(async ({ objects = [] }, slot) => ({
      background: await textOf(backgrounds[slot] ?? null),
      objects,
      preview: boardsPreviews[slot] ?? '',
    })),
  );
  await largeStore.write(STORED_BOARDS, JSON.stringify({ index, owner, slots }));
}

let isRestored = false;

/** Brings back the boards that the same user had when the application ended, unless there are newer ones. */
export async function restoreBoards(data: BoardData, owner: string | null) {
  if (isRestored) return;
  isRestored = true;
  const text = await largeStore.read(STORED_BOARDS);
  if (!text) return;
  await forgetStoredBoards();
  const result = copyP(tryParseJson(text));
  if (!result.success || result.value.owner !== owner || data.isDrawnOn || data.boardsSize > 1) return;
  const { index, slots } = result.value;
  const backgrounds = await Promise.all(slots.map(({ background }) => backgroundOf(background)));
  for (const [slot, { objects, preview }] of slots.entries()) {
    if (slot > 0) data.addBoard();
    data.setBoard(slot, { objects });
    data.setBackground(slot, backgrounds[slot] ?? null);
    data.setPreview(slot, preview);
  }
  data.index = Math.min(Math.max(0, index), data.boardsSize - 1);
}
