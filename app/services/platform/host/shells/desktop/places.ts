/** These functions calculate where a window is on the displays. */
import type { Bounds, Display } from '../../../../../../shells/desktop/api.ts';

/** Returns the display that shows the largest part of the window. */
export function displayOf<Room extends Bounds>(window: Bounds, displays: Room[]): Room | undefined {
  const overlap = (from: number, length: number, otherFrom: number, otherLength: number) =>
    Math.max(0, Math.min(from + length, otherFrom + otherLength) - Math.max(from, otherFrom));
  const share = ({ left, top, width, height }: Bounds) =>
    overlap(window.left, window.width, left, width) * overlap(window.top, window.height, top, height);
  return displays.toSorted((one, other) => share(other) - share(one))[0];
}

/** Returns the distance between a point and a display. It is 0 for a point on the display. */
function distance(x: number, y: number, { left, top, width, height }: Display) {
  return Math.hypot(Math.max(left - x, 0, x - left - width), Math.max(top - y, 0, y - top - height));
}

/** Returns the display that is nearest to the top left corner of the client's window. */
export function cornerDisplay(displays: Display[]): Display | undefined {
  const { screenX: x, screenY: y } = window;
  return displays.toSorted((one, other) => distance(x, y, one) - distance(x, y, other))[0];
}

/** Returns a place for the window at which no part of it is outside of its display. */
export function keepOn({ left, top, width, height }: Bounds, window: Bounds) {
  const fit = (place: number, length: number, from: number, room: number) =>
    Math.max(from, Math.min(place, from + room - length));
  return { left: fit(window.left, window.width, left, width), top: fit(window.top, window.height, top, height) };
}
