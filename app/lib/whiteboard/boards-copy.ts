import type BoardData from '../../services/current-user/boards.ts';
import { CLOSED_BOARDS, forgetStoredBoards, STORED_BOARDS } from '../../services/current-user/boards.ts';
import { textStore } from '../device-storage/key-value-store.ts';
import { largeStore } from '../device-storage/large-store.ts';
import { recordsP } from '../device-storage/shapes.ts';
import { blobToDataUrl } from '../util/blobToDataUrl.ts';
import { jpegOf } from '../util/jpegOf.ts';
import { sideBySide } from '../util/sideBySide.ts';
import { tryParseJson } from '../util/tryParseJson.ts';
import { arrayP, booleanP, nullableP, numberP, objectP, orP, stringP } from '../validation/index.ts';
import { maybeP } from '../validation/tolerant.ts';
import type { Background } from './board.ts';
import { largestMultiplier } from './geometry.ts';
import { gridTypes } from './grids.ts';
import { loadPicture, sizeOfPicture } from './pictures.ts';

const QUALITY = 0.9;
/** Tablets have little memory for pictures. */
const PICTURES_AT_ONCE = 2;

const copyP = objectP({
  index: numberP,
  owner: stringP,
  slots: arrayP(
    objectP({
      /** The name of a paper, a picture as a data URL, or the number of an earlier board that has the same picture. */
      background: nullableP(orP(stringP, numberP)),
      /** Whether all that is on the board is also in a saved picture. Copies of earlier versions don't tell. */
      isSaved: maybeP(booleanP),
      objects: recordsP,
      preview: stringP,
    }),
  ),
});

/** Browsers store the boards at each change of tab. A large photo takes long, so it is encoded only once. */
const jpegs = new WeakMap<HTMLImageElement, Blob>();

async function textOfPicture(picture: HTMLImageElement) {
  const jpeg = jpegs.get(picture) ?? (await encode(picture));
  jpegs.set(picture, jpeg);
  return blobToDataUrl(jpeg);
}

function encode(picture: HTMLImageElement) {
  const { height, width } = sizeOfPicture(picture);
  const scale = Math.min(1, largestMultiplier({ height, width }));
  const canvas = Object.assign(document.createElement('canvas'), { height: height * scale, width: width * scale });
  const context = canvas.getContext('2d');
  if (context) context.fillStyle = 'white';
  context?.fillRect(0, 0, canvas.width, canvas.height);
  context?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return jpegOf(canvas, QUALITY);
}

/** Returns the user's boards as a text, from which `restoreBoards` brings them back. */
export async function copyOf(data: BoardData, owner: string) {
  const { backgrounds, boardsPreviews, boardsSize, boardsWithDraft, index } = data;
  const textOf = (slot: number) => {
    const background = backgrounds[slot] ?? null;
    if (!(background instanceof HTMLImageElement)) return background;
    // All boards can have the same photo.
    const first = backgrounds.indexOf(background);
    return first < slot ? first : textOfPicture(background);
  };
  const slots = await sideBySide(
    boardsWithDraft.slice(0, boardsSize),
    async ({ objects = [] }, slot) => ({
      background: await textOf(slot),
      isSaved: !data.isUnsaved({ objects }),
      objects,
      preview: boardsPreviews[slot] ?? '',
    }),
    PICTURES_AT_ONCE,
  );
  return JSON.stringify({ index, owner, slots });
}

async function backgroundOf(text: string | number | null): Promise<Background> {
  if (typeof text === 'string' && text.startsWith('data:')) return loadPicture(text).catch(() => null);
  return gridTypes.find((type) => type === text) ?? null;
}

let restored: Promise<void> | undefined;

/**
 * Brings back the boards that the same user had when the page ended, unless there are newer ones. Large photos load for
 * some seconds. A whiteboard that is opened a second time meanwhile must wait, too, because the boards that come back
 * would replace what the user has drawn there.
 */
export const restoreBoards = (data: BoardData, owner: string | null) => (restored ??= restore(data, owner));

async function restore(data: BoardData, owner: string | null) {
  const isClosed = Boolean(await textStore().read(CLOSED_BOARDS));
  await textStore().remove(CLOSED_BOARDS);
  const text = await largeStore.read(STORED_BOARDS);
  if (!text) return;
  // Do this first: if the boards were too large for this device, the whiteboard would never open again.
  await forgetStoredBoards();
  if (isClosed) return;
  const result = copyP(tryParseJson(text));
  if (!result.success || result.value.owner !== owner || data.isDrawnOn || data.boardsSize > 1) return;
  const { index, slots } = result.value;
  const backgrounds = await sideBySide(slots, ({ background }) => backgroundOf(background), PICTURES_AT_ONCE);
  for (const [slot, { background, isSaved, objects, preview }] of slots.entries()) {
    if (slot > 0) data.addBoard();
    data.setBoard(slot, { objects });
    if (isSaved) data.markSaved(objects);
    data.setBackground(slot, backgrounds[typeof background === 'number' ? background : slot] ?? null);
    data.setPreview(slot, preview);
  }
  data.index = Math.min(Math.max(0, index), data.boardsSize - 1);
}
