import { amountP, booleanP, orP, strLiteralP, textP, type Validated } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { keptField } from '../subject.ts';

const accessModeP = orP(strLiteralP('normal'), strLiteralP('code'), strLiteralP('open'));
export type AccessMode = Validated<typeof accessModeP>;

export interface Events {
  room_access_mode_changed: [];
  room_code: [string | null];
  room_student_lock_changed: [];
  signage_lock_changed: [];
}

/** The settings that say who may enter the room and use its screens. */
export const state = {
  accessMode: {
    key: 'access_mode',
    shape: accessModeP,
    empty: 'normal',
    changed: (socket: SocketService) => {
      socket.accessModeReceivedAt = performance.now();
      socket.trigger('room_access_mode_changed');
      socket.trigger('room_student_lock_changed');
    },
  },
  accessModeDefault: { key: 'access_mode_default', with: 'access_mode', shape: accessModeP, empty: 'normal' },
  /** The number of seconds until the box returns to the default access mode. */
  accessModeTimeout: { key: 'access_mode_timeout', with: 'access_mode', shape: amountP, empty: null },
  accessModeReceivedAt: keptField(performance.now()),
  /** The code that the box sends is stored in the member `roomCode` of `link.ts`. */
  roomCode: {
    key: 'room_code',
    shape: textP,
    take: (socket: SocketService, code: string | null) => {
      socket.roomCode = code;
      socket.trigger('room_code', code);
    },
  },
  studentLock: {
    key: 'student_lock',
    shape: booleanP,
    empty: false,
    changed: (socket: SocketService) => socket.trigger('room_student_lock_changed'),
  },
  /** While this is on, presenters may not stop what another presenter shows. */
  presenterLock: { key: 'presenter_lock', shape: booleanP, empty: false },
  /** While this is on, nobody may start anything on the room's screens. */
  signageLock: {
    key: 'signage_lock',
    shape: booleanP,
    empty: false,
    changed: (socket: SocketService) => socket.trigger('signage_lock_changed'),
  },
};

export const getters = {
  isOpen: (socket: SocketService) => socket.accessMode === 'open',
};

export const methods = {
  /**
   * Changes the room's access mode for `timeout` minutes. The box reports the remaining time in seconds, not in
   * minutes.
   */
  setAccessMode: (socket: SocketService, access_mode: AccessMode, timeout: number) =>
    socket.request('set_access_mode', { access_mode, timeout }),
  resetAccessMode: (socket: SocketService) =>
    socket.request('set_access_mode', { access_mode: socket.accessModeDefault, version: 2 }),
};
