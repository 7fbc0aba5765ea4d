import type SocketService from '../../../services/socket/index.ts';

export interface DisplayOption {
  id: string;
  name: string;
}

/** The displays that play something now and that the user may control. Each is named after its screens. */
export function playableDisplays(socket: SocketService): DisplayOption[] {
  const nameOf = (position: number) => socket.screens[position - 1]?.screen_name || `Display ${position}`;
  return socket.videoDisplays
    .filter((display) => socket.inPresenterControl || socket.displayStartedByMe(display))
    .map(({ id, screens }) => ({ id, name: screens.map(nameOf).join(' + ') }))
    .sort((one, other) => one.name.localeCompare(other.name));
}
