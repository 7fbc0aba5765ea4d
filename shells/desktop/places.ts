/** Rules for the place of the client's window on the displays. */
import { toolbarCoords } from '../../app/services/platform/toolbar-coords.ts';
import type { Bounds, Place, Size, WindowRole } from './api.ts';

/** During a live announcement, the small view keeps this distance from the edges of its display. */
const MARGIN = 50;

/** Returns the display that shows the largest part of the window. */
export function displayOf<Room extends Bounds>(window: Bounds, displays: Room[]): Room | undefined {
  const overlap = (from: number, length: number, otherFrom: number, otherLength: number) =>
    Math.max(0, Math.min(from + length, otherFrom + otherLength) - Math.max(from, otherFrom));
  const share = ({ left, top, width, height }: Bounds) =>
    overlap(window.left, window.width, left, width) * overlap(window.top, window.height, top, height);
  return displays.toSorted((one, other) => share(other) - share(one))[0];
}

/** Returns the display that is nearest to the top left corner of the window. */
export function cornerDisplay<Room extends Bounds>({ left: x, top: y }: Place, displays: Room[]): Room | undefined {
  /** Is 0 for a corner on the display. */
  const distance = ({ left, top, width, height }: Bounds) =>
    Math.hypot(Math.max(left - x, 0, x - left - width), Math.max(top - y, 0, y - top - height));
  return displays.toSorted((one, other) => distance(one) - distance(other))[0];
}

/** Returns bounds for the window with which no part of it is outside of its display. */
export function fitInto(room: Bounds, window: Bounds): Bounds {
  const width = Math.min(window.width, room.width);
  const height = Math.min(window.height, room.height);
  const fit = (place: number, length: number, from: number, space: number) =>
    Math.max(from, Math.min(place, from + space - length));
  return {
    left: fit(window.left, width, room.left, room.width),
    top: fit(window.top, height, room.top, room.height),
    width,
    height,
  };
}

/** Returns where the top left corner of a window with this size and role must be on the display. */
export function cornerOn(display: Bounds, role: WindowRole, { width, height }: Size): Place {
  if (role.is === 'small view') {
    return { left: display.left + display.width - width - MARGIN, top: display.top + MARGIN };
  }
  const position = (role.is === 'toolbar' && role.position) || 'center_center';
  const { x, y } = toolbarCoords(position, width, height, display.width, display.height, display.left, display.top);
  return { left: x, top: y };
}
