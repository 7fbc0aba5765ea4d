/** Turns the icon that a window has in the X server into a picture for the page. */
import { crc32, deflateSync } from 'node:zlib';

const SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex');
const EIGHT_BITS_WITH_ALPHA = [8, 6, 0, 0, 0];

function chunk(type: string, data: Buffer) {
  const body = Buffer.concat([Buffer.from(type), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}

function png(width: number, height: number, pixels: number[]) {
  const rows = Buffer.alloc(height * (1 + width * 4)); // each row begins with a zero: no filter
  pixels.forEach((argb, index) => {
    const rgba = ((argb << 8) | (argb >>> 24)) >>> 0;
    rows.writeUInt32BE(rgba, Math.floor(index / width) * (1 + width * 4) + 1 + (index % width) * 4);
  });
  const size = Buffer.alloc(8);
  size.writeUInt32BE(width, 0);
  size.writeUInt32BE(height, 4);
  const header = Buffer.concat([size, Buffer.from(EIGHT_BITS_WITH_ALPHA)]);
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/** `property` is what `xprop` prints: all sizes of the icon, each as width, height and its pixels. */
export function iconFrom(property: string) {
  const numbers = property.match(/\d+/g)?.map(Number) ?? [];
  let largest = { width: 0, height: 0, at: 0 };
  for (let at = 0; at + 2 < numbers.length;) {
    const [width = 0, height = 0] = numbers.slice(at, at + 2);
    if (width > largest.width) largest = { width, height, at: at + 2 };
    at += 2 + width * height;
  }
  const { width, height, at } = largest;
  const pixels = numbers.slice(at, at + width * height);
  if (width === 0 || pixels.length < width * height) return null;
  return `data:image/png;base64,${png(width, height, pixels).toString('base64')}`;
}
