/** The number of the service under which boxes send their beacons. */
export const SERVICE = '180A';

const SERVICE_DATA = 0x16;
/** The greatest length of a whole advertisement, in bytes. */
const LONGEST = 31;

const IGNORE = 2;
const HAS_CODE = 1;

const textOf = (bytes: number[]) => String.fromCharCode(...bytes);

/** The boxes' part of an advertisement as it was sent. Each part begins with its length and its type. */
export function findServiceData(advertisement: number[]) {
  for (let start = 0; start < LONGEST;) {
    const length = advertisement[start] ?? 0;
    if (length === 0) return undefined;
    const [type, low = 0, high = 0, ...data] = advertisement.slice(start + 1, start + 1 + length);
    const service = ((high << 8) | low).toString(16).toUpperCase().padStart(4, '0');
    if (type === SERVICE_DATA && service === SERVICE) return data;
    start += length + 1;
  }
  return undefined;
}

export interface RoomBeacon {
  /** Null when the box doesn't tell it. */
  roomCode: string | null;
  shortId: string;
}

/** Undefined when the bytes say that they are to be ignored, or are too few. */
export function parsePayload(bytes: number[]): RoomBeacon | undefined {
  const [flags = IGNORE] = bytes;
  const hasCode = (flags & HAS_CODE) !== 0;
  if (flags & IGNORE || bytes.length < (hasCode ? 13 : 9)) return undefined;
  return { roomCode: hasCode ? textOf(bytes.slice(9, 13)) : null, shortId: textOf(bytes.slice(1, 9)) };
}
