import type SocketService from '../../../services/socket/index.ts';
import type { DisplayOption } from '../../../services/socket/selection.ts';

/**
 * Returns the displays that play something now and that the user may control. The name of a display lists the screens
 * on which it shows.
 */
export function playableDisplays(socket: SocketService): DisplayOption[] {
  return socket.videoDisplays
    .filter((display) => socket.inPresenterControl || socket.displayStartedByMe(display))
    .map(({ id, screens }) => ({ id, name: socket.namesOf(screens) }))
    .sort((one, other) => one.name.localeCompare(other.name));
}
