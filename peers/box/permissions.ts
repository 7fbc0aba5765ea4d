import type { Room } from './room.ts';
import type { Device, Display } from './types.ts';

const isOwn = (room: Room, device: Device, display: Display) =>
  room.streamerOf(display) === device.id || display.client.user_id === device.userId;

const controls = ({ state }: Room, { id }: Device, screens: number[]) =>
  screens.every((position) => state.control_list[id]?.includes(position));

/**
 * People may stop what they have started themselves. Presenters may stop everything, but while `presenter_lock` is set,
 * not what other presenters have started.
 */
export function mayStop(room: Room, device: Device, display: Display) {
  if (isOwn(room, device, display)) return true;
  return device.presenter && !(room.state.presenter_lock && display.client.presenter);
}

/**
 * Students need control of all these screens, unless the room is open. Nobody may replace a display that they may not
 * stop.
 */
export function mayShow(room: Room, device: Device, screens: number[]) {
  const { access_mode, signage_lock } = room.state;
  const isLetIn = device.presenter || access_mode === 'open' || controls(room, device, screens);
  const inTheWay = room.displays.filter(
    ({ data, screens: taken }) => !data.hidden && taken.some((position) => screens.includes(position)),
  );
  return isLetIn && !signage_lock && inTheWay.every((display) => mayStop(room, device, display));
}
