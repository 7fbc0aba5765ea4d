import { blobToDataUrl } from './blobToDataUrl.ts';
import { jpegOf } from './jpegOf.ts';

const HEIGHT = 360;
const QUALITY = 0.5;

export async function getImageThumbnail(url: string) {
  const image = new Image();
  image.src = url;
  // Let the browser decode the picture in the background. Otherwise it would decode the picture while drawing it, and
  // the page would freeze meanwhile.
  await image.decode();
  const canvas = document.createElement('canvas');
  canvas.height = HEIGHT;
  canvas.width = HEIGHT * (image.width / image.height);
  const context = canvas.getContext('2d');
  // eslint-disable-next-line @typescript-eslint/only-throw-error -- callers know it as a text
  if (!context) throw 'null canvasContext';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return blobToDataUrl(await jpegOf(canvas, QUALITY));
}
