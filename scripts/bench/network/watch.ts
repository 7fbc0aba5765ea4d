import type { Frame } from '../../../peers/box/picture.ts';
import type { Receiver } from '../../../peers/box/receiver.ts';
import { BEAT_MS, CROP, MARK, SIZE, type Text } from './scene.ts';

/** A text in a picture that the box has got. All times are in ms, by the same clock. */
interface Arrival extends Text {
  at: number;
}

/** The mark of a picture holds the time only up to this. */
const MARK_PERIOD = 2 ** MARK.bits;
/** Text counts as readable when it is this much like the original. */
const READABLE = 0.9;

function read({ data, height, width }: Frame, at: number): Arrival {
  const light = (x: number, y: number) =>
    data[Math.floor((y * height) / SIZE.height) * width + Math.floor((x * width) / SIZE.width)] ?? 0;
  let time = 0;
  for (let bit = 0; bit < MARK.bits; bit += 1) {
    if (light((bit + 0.5) * MARK.width, MARK.height / 2) < 128) time += 2 ** bit;
  }
  const pixels = Buffer.alloc(CROP.width * CROP.height);
  for (let index = 0; index < pixels.length; index += 1) {
    pixels[index] = light(CROP.left + (index % CROP.width), CROP.top + Math.floor(index / CROP.width));
  }
  const age = ((at % MARK_PERIOD) - time + MARK_PERIOD) % MARK_PERIOD;
  return { at, drawnAt: at - age, pixels };
}

/** How much two pictures are alike, from 0 to 1. */
function likeness(one: Buffer, other: Buffer) {
  const mean = (values: Buffer) => values.reduce((sum, value) => sum + value, 0) / values.length;
  const [a, b] = [mean(one), mean(other)];
  let [both, own, others] = [0, 0, 0];
  for (let index = 0; index < one.length; index += 1) {
    const [x, y] = [(one[index] ?? 0) - a, (other[index] ?? 0) - b];
    both += x * y;
    own += x * x;
    others += y * y;
  }
  return both / Math.sqrt(own * others || 1);
}

/** Keeps what arrives at the box. */
export class Watch {
  #arrivals: Arrival[] = [];
  #heardAt = 0;
  /** How far the picture was from the sound each time that the music began. */
  #drifts: { at: number; drift: number }[] = [];

  onFrame = (frame: Frame) => void this.#arrivals.push(read(frame, Date.now()));

  /** Also watches the sound of this receiver. */
  listen({ audible }: Receiver) {
    audible.beat = () => this.#hear();
  }

  #hear() {
    const at = Date.now();
    const begins = at - this.#heardAt > BEAT_MS / 4;
    this.#heardAt = at;
    const picture = this.#arrivals.at(-1);
    if (begins && picture) this.#drifts.push({ at, drift: Math.abs(picture.drawnAt - (at - (at % BEAT_MS))) });
  }

  driftsBetween(from: number, to: number) {
    return this.#drifts.filter(({ at }) => at >= from && at < to).map(({ drift }) => drift);
  }

  /** When the text could first be read at the box. Is `Infinity` if it never could. */
  readableAt({ drawnAt, pixels }: Text) {
    const isReadable = (one: Arrival) => one.drawnAt === drawnAt && likeness(one.pixels, pixels) >= READABLE;
    return this.#arrivals.find(isReadable)?.at ?? Infinity;
  }

  /** When the pictures came that were drawn from one time to another. The box gets some pictures more than once. */
  newPictures(from: number, to: number) {
    const isNew = ({ drawnAt }: Arrival, index: number) =>
      drawnAt >= from && drawnAt < to && drawnAt !== this.#arrivals[index - 1]?.drawnAt;
    return this.#arrivals.filter(isNew).map(({ at }) => at);
  }
}
