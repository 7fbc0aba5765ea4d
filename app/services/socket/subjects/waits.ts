import { cancel, later } from '@ember/runloop';
import type SocketService from '../index.ts';
import type { DisplayRecord } from './displays.ts';

/** The longest time that the client waits for a box to finish moving content to another place on the room's screens. */
const TRANSFER_TIMEOUT_MS = 30_000;

type Test = (display: DisplayRecord) => boolean;

/**
 * Boxes push the new display list before they reply. A display that is missing by now will not come later, unless the
 * box is still moving content to another place on the room's screens.
 */
function waitForRecord(socket: SocketService, find: () => DisplayRecord | null, test: Test, reason: string) {
  return socket.waitForDisplayCondition<DisplayRecord>(() => {
    const display = find();
    if (display && test(display)) return { succeed: display };
    return display || socket.displayTransferring ? 'retry' : { fail: new Error(reason) };
  });
}

/**
 * The methods that begin with `waitFor` wait until the display list shows the outcome of a request. A lost connection
 * does not end them.
 */
export const methods = {
  waitForStreamDisplayProperty: (socket: SocketService, deviceId: string, test: Test, reason: string) =>
    waitForRecord(socket, () => socket.getDeviceDisplay(deviceId), test, reason),
  waitForVideoDisplayProperty: (socket: SocketService, displayId: string, test: Test, reason: string) =>
    waitForRecord(socket, () => socket.getVideoDisplay(displayId), test, reason),
  waitForWidgetDisplayProperty: (socket: SocketService, displayId: string, test: Test, reason: string) =>
    waitForRecord(socket, () => socket.getWidgetDisplay(displayId), test, reason),

  waitForStreamReady: (socket: SocketService, deviceId: string) =>
    socket.waitForStreamDisplayProperty(deviceId, (display) => socket.displayReady(display), 'displayNotReady'),
  waitForStream: (socket: SocketService, deviceId: string) =>
    socket.waitForStreamDisplayProperty(deviceId, () => true, 'noDisplay'),
  waitForMyStream: (socket: SocketService) =>
    socket.id === null ? Promise.resolve(null) : socket.waitForStreamReady(socket.id),

  /**
   * Waits until the box has finished moving content to another place on the room's screens. Anything that a user starts
   * during the move would get lost.
   */
  readyToDisplay: (socket: SocketService) => {
    const { linkCount } = socket;
    return new Promise<void>((resolve, reject) => {
      const check = (isLate = false) => {
        if (socket.displayTransferring && !isLate) return;
        socket.off('transferring', check);
        cancel(timer);
        // The connection has changed, so the user may be in another room by now. Reject, so that the caller shows
        // nothing there.
        if (linkCount !== socket.linkCount) return reject(new Error('the link has gone'));
        if (!socket.displayTransferring) return resolve();
        socket.logger.warn('timed out waiting for box to stop transferring');
        reject(new Error('the box is still transferring displays'));
      };
      const timer = later(() => check(true), TRANSFER_TIMEOUT_MS);
      socket.on('transferring', check);
      check();
    });
  },

  /**
   * Must run before a request that shows something on these screens. Takes the control of the screens away from
   * students, if the user is a presenter. Then waits until the box has finished moving other content.
   */
  readyFor: async (socket: SocketService, screens: number[] | undefined) => {
    await socket.revokeControl(screens);
    await socket.readyToDisplay();
  },
};
