import type BoardData from '../../services/current-user/boards.ts';
import { forgetStoredBoards, STORED_BOARDS } from '../../services/current-user/boards.ts';
import { largeStore } from '../device-storage/large-store.ts';
import { recordsP } from '../device-storage/shapes.ts';
import { blobToDataUrl } from '../util/blobToDataUrl.ts';
import { jpegOf } from '../util/jpegOf.ts';
import { sideBySide } from '../util/sideBySide.ts';
import { tryParseJson } from '../util/tryParseJson.ts';
import { arrayP, nullableP, numberP, objectP, optionalP, stringP } from '../validation/index.ts';
import type { Background } from './board.ts';
import { largestMultiplier } from './geometry.ts';
import { gridTypes } from './grids.ts';
import { loadPicture, sizeOfPicture } from './pictures.ts';

const QUALITY = 0.9;
/** Tablets have little memory for canvases. */
const PICTURES_AT_ONCE = 2;

const copyP = objectP({
  index: numberP,
  owner: stringP,
  /** The id of the only room in which the boards may come back. */
  room: optionalP(stringP),
  /** A background is the name of a paper, or a picture as a data URL. */
  slots: arrayP(objectP({ background: nullableP(stringP), objects: recordsP, preview: stringP })),
});

/** Each change of tab can store the boards. This takes long with many pictures, so encode each picture only once. */
const jpegs = new WeakMap<HTMLImageElement, Blob>();

async function textOf(background: Background) {
  if (!(background instanceof HTMLImageElement)) return background;
  const jpeg = jpegs.get(background) ?? (await encode(background));
  jpegs.set(background, jpeg);
  return blobToDataUrl(jpeg);
}

function encode(background: HTMLImageElement) {
  const { height, width } = sizeOfPicture(background);
  const scale = Math.min(1, largestMultiplier({ height, width }));
  const canvas = Object.assign(document.createElement('canvas'), { height: height * scale, width: width * scale });
  const context = canvas.getContext('2d');
  if (context) context.fillStyle = 'white';
  context?.fillRect(0, 0, canvas.width, canvas.height);
  context?.drawImage(background, 0, 0, canvas.width, canvas.height);
  return jpegOf(canvas, QUALITY);
}

async function backgroundOf(text: string | null): Promise<Background> {
  if (text?.startsWith('data:')) return loadPicture(text).catch(() => null);
  return gridTypes.find((type) => type === text) ?? null;
}

/** Stores the boards on this device, because the application ends. With `room`, they come back only in that room. */
export async function storeBoards(data: BoardData, owner: string, room?: string) {
  const { backgrounds, boards, boardsPreviews, boardsSize, index } = data;
  const slots = await sideBySide(
    boards.slice(0, boardsSize),
    async ({ objects = [] }, slot) => ({
      background: await textOf(backgrounds[slot] ?? null),
      objects,
      preview: boardsPreviews[slot] ?? '',
    }),
    PICTURES_AT_ONCE,
  );
  await largeStore.write(STORED_BOARDS, JSON.stringify({ index, owner, room, slots }));
}

let isRestored = false;

/** Brings back the boards that the same user had when the application ended, unless there are newer ones. */
export async function restoreBoards(data: BoardData, owner: string | null) {
  if (isRestored) return;
  isRestored = true;
  const text = await largeStore.read(STORED_BOARDS);
  if (!text) return;
  const result = copyP(tryParseJson(text));
  if (result.success && result.value.owner === owner && (result.value.room ?? data.room) !== data.room) {
    // Another class must not see these boards. They wait until the user draws in their room again.
    isRestored = false;
    return;
  }
  await forgetStoredBoards();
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
