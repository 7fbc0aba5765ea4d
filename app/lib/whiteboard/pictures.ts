import { inTime } from '../util/inTime.ts';
import type { Size } from './geometry.ts';

const TIMEOUT_MS = 10_000;

/** The picture's own size. It is known as soon as the picture has loaded, even outside of the page. */
export const sizeOfPicture = (picture: HTMLImageElement): Size => ({
  width: picture.naturalWidth,
  height: picture.naturalHeight,
});

/** Loads a picture. Gives up after a while, because the user can't undo steps or change to another board meanwhile. */
export async function loadPicture(address: string) {
  const picture = new Image();
  picture.src = address;
  await inTime(picture.decode(), TIMEOUT_MS);
  const { height, width } = sizeOfPicture(picture);
  if (height === 0 || width === 0) throw new Error('image height or width unavailable');
  return picture;
}
