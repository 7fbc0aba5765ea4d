import { promisify } from 'node:util';
import { crc32, deflate } from 'node:zlib';

/**
 * A decoded picture. `data` holds the brightness of all pixels, then two colour planes of half the width and height.
 */
export interface Frame {
  width: number;
  height: number;
  data: Uint8Array;
}

/** A part of a picture. All four values go from 0 to 1. */
interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

const MIDDLE: Area = { left: 0.45, top: 0.45, width: 0.1, height: 0.1 };

/** Brightness and the two colour differences at one place. */
function sample({ data, height, width }: Frame, x: number, y: number) {
  const [halfWidth, halfHeight] = [(width + 1) >> 1, (height + 1) >> 1];
  const colour = width * height + (y >> 1) * halfWidth + (x >> 1);
  return [data[y * width + x] ?? 0, data[colour] ?? 0, data[colour + halfWidth * halfHeight] ?? 0] as const;
}

const clamp = (value: number) => Math.round(Math.min(255, Math.max(0, value)));

/** Uses the colour matrix of HD video (BT.709). Some captures use another one, which makes little difference. */
function toRgb(y: number, u: number, v: number) {
  const light = 1.164 * (y - 16);
  const [blue, red] = [u - 128, v - 128];
  return [clamp(light + 1.793 * red), clamp(light - 0.213 * blue - 0.533 * red), clamp(light + 2.112 * blue)] as const;
}

/** The mean colour of an area. By default, this is a small area in the middle. */
export function colourOf(frame: Frame, { left, top, width, height }: Area = MIDDLE) {
  const [firstX, firstY] = [Math.floor(left * frame.width), Math.floor(top * frame.height)];
  const [lastX, lastY] = [(left + width) * frame.width, (top + height) * frame.height];
  const sums: [number, number, number] = [0, 0, 0];
  let count = 0;
  for (let y = firstY; y < lastY; y += 2) {
    for (let x = firstX; x < lastX; x += 2) {
      sample(frame, x, y).forEach((value, index) => (sums[index]! += value));
      count += 1;
    }
  }
  return toRgb(sums[0] / count, sums[1] / count, sums[2] / count);
}

function chunk(type: string, body: Buffer) {
  const content = Buffer.concat([Buffer.from(type), body]);
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(body.length);
  check.writeUInt32BE(crc32(content));
  return Buffer.concat([length, content, check]);
}

/** Encodes the picture as a PNG file, no wider than `maxWidth`. */
export async function toPng(frame: Frame, maxWidth = frame.width) {
  const step = Math.ceil(frame.width / maxWidth);
  const [width, height] = [Math.floor(frame.width / step), Math.floor(frame.height / step)];
  // Each line begins with a byte that names its filter. It stays 0, which means no filter.
  const lines = Buffer.alloc((width * 3 + 1) * height);
  let at = 0;
  for (let y = 0; y < height; y += 1) {
    at += 1;
    for (let x = 0; x < width; x += 1) {
      for (const value of toRgb(...sample(frame, x * step, y * step))) lines[at++] = value;
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2], 8); // eight bits for each of three colours
  const body = await promisify(deflate)(lines, { level: 1 });
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([signature, chunk('IHDR', header), chunk('IDAT', body), chunk('IEND', Buffer.alloc(0))]);
}
