import { cancel, later } from '@ember/runloop';
import type Room from '../index.ts';
import type { DisplayRecord } from './displays.ts';

/** How long a box may take to move its displays. */
const TRANSFER_PATIENCE = 30_000;

type Test = (display: DisplayRecord) => boolean;

/** Boxes push the new display list before they reply, so a display that is missing by now will not come later. */
function waitForRecord(room: Room, find: () => DisplayRecord | null, test: Test, reason: string) {
  return room.waitForDisplayCondition<DisplayRecord>(() => {
    const display = find();
    if (display && test(display)) return { succeed: display };
    return display || room.displayTransferring ? 'retry' : { fail: new Error(reason) };
  });
}

/** Promises that wait until the display list shows how a request has turned out. A lost link does not end them. */
export const methods = {
  waitForStreamDisplayProperty: (room: Room, deviceId: string, test: Test, reason: string) =>
    waitForRecord(room, () => room.getDeviceDisplay(deviceId), test, reason),
  waitForVideoDisplayProperty: (room: Room, displayId: string, test: Test, reason: string) =>
    waitForRecord(room, () => room.getVideoDisplay(displayId), test, reason),
  waitForWidgetDisplayProperty: (room: Room, displayId: string, test: Test, reason: string) =>
    waitForRecord(room, () => room.getWidgetDisplay(displayId), test, reason),

  waitForStreamReady: (room: Room, deviceId: string) =>
    room.waitForStreamDisplayProperty(deviceId, (display) => room.displayReady(display), 'displayNotReady'),
  waitForStream: (room: Room, deviceId: string) => room.waitForStreamDisplayProperty(deviceId, () => true, 'noDisplay'),
  waitForMyStream: (room: Room) => (room.id === null ? Promise.resolve(null) : room.waitForStreamReady(room.id)),

  /** Resolves when the box isn't moving displays. Whatever is shown on one meanwhile gets lost. */
  readyToDisplay: (room: Room) => {
    const { linkCount } = room;
    return new Promise<void>((resolve, reject) => {
      const check = (isLate = false) => {
        if (room.displayTransferring && !isLate) return;
        room.off('transferring', check);
        cancel(timer);
        // By now the user may be in another room, where this must not appear.
        if (linkCount !== room.linkCount) return reject(new Error('the link has gone'));
        if (!room.displayTransferring) return resolve();
        room.logger.warn('timed out waiting for box to stop transferring');
        reject(new Error('the box is still transferring displays'));
      };
      const timer = later(() => check(true), TRANSFER_PATIENCE);
      room.on('transferring', check);
      check();
    });
  },

  /** What comes before everything that takes a display. */
  readyFor: async (room: Room, screens: number[] | undefined) => {
    await room.revokeControl(screens);
    await room.readyToDisplay();
  },
};
