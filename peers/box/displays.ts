import { mayShow, mayStop } from './permissions.ts';
import type { Room } from './room.ts';
import { Refusal, type Call, type Display, type Fields } from './types.ts';

/**
 * The screens that a request names, or all screens that its sender may use. Some clients also name quarters that don't
 * exist: these are ignored.
 */
export function screensOf(room: Room, { data: { screens }, device }: Call): number[] {
  const { access_mode, control_list } = room.state;
  const isLimited = !device.presenter && access_mode !== 'open';
  if (screens === undefined) return (isLimited && control_list[device.id]) || room.positions;
  const known = Array.isArray(screens) ? room.positions.filter((position) => screens.includes(position)) : [];
  if (known.length === 0) throw new Refusal('parameters');
  return known;
}

/**
 * Shows a new display on the screens that a request names. Refuses when the sender may not use these screens, or may
 * not stop what they show.
 */
export function showOn(room: Room, call: Call, type: Display['type'], data: Fields): Display {
  const screens = screensOf(room, call);
  if (!mayShow(room, call.device, screens)) throw new Refusal('permission');
  const ended = room.clear(screens, room.visibleDisplays);
  const display = room.add(type, call.device, screens, data);
  room.pushDisplays(ended);
  return display;
}

export function displayOf(room: Room, { data }: Call): Display {
  const display = room.displays.find(({ id }) => id === data.display_id);
  if (!display) throw new Refusal('parameters');
  return display;
}

/** Finds the display that a request names. Refuses when the sender may not control it. */
export function ownDisplay(room: Room, call: Call) {
  const display = displayOf(room, call);
  if (!mayStop(room, call.device, display)) throw new Refusal('permission');
  return display;
}

/** Answers a request that only sets one value of a display. */
export const takes = (key: string) => (room: Room, call: Call) =>
  room.change(ownDisplay(room, call), { [key]: call.data[key] });
