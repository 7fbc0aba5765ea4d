/** The number of the Bluetooth service that boxes name in their beacons. */
export const SERVICE = '180A';

const SERVICE_DATA = 0x16;
/** The greatest length of a whole Bluetooth advertisement. */
const LONGEST_BYTES = 31;

const IGNORE = 2;
const HAS_CODE = 1;

const textOf = (bytes: number[]) => String.fromCharCode(...bytes);

/**
 * Returns the data that a box has put into its Bluetooth advertisement. An advertisement has several parts, and each
 * part begins with its length and its type.
 */
export function findServiceData(advertisement: number[]) {
  for (let start = 0; start < LONGEST_BYTES;) {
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
  /** The room's code, or null when the beacon doesn't contain it. */
  roomCode: string | null;
  shortId: string;
}

/** Reads a box's beacon. Returns undefined when it is too short, or when it says that it is to be ignored. */
export function parsePayload(bytes: number[]): RoomBeacon | undefined {
  const [flags = IGNORE] = bytes;
  const hasCode = (flags & HAS_CODE) !== 0;
  if (flags & IGNORE || bytes.length < (hasCode ? 13 : 9)) return undefined;
  return { roomCode: hasCode ? textOf(bytes.slice(9, 13)) : null, shortId: textOf(bytes.slice(1, 9)) };
}
