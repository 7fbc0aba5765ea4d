import { booleanP, orP, strLiteralP, type Validated } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { amountP, textP } from '../shapes.ts';
import { keptField } from '../subject.ts';

const accessModeP = orP(strLiteralP('normal'), strLiteralP('code'), strLiteralP('open'));
export type AccessMode = Validated<typeof accessModeP>;

export interface Events {
  room_access_mode_changed: [];
  room_code: [string | null];
  room_student_lock_changed: [];
  signage_lock_changed: [];
}

/** Who may enter the room and use its displays. */
export const state = {
  accessMode: {
    key: 'access_mode',
    shape: accessModeP,
    empty: 'normal',
    changed: (room: Room) => {
      room.accessModeReceivedAt = performance.now();
      room.trigger('room_access_mode_changed');
      room.trigger('room_student_lock_changed');
    },
  },
  accessModeDefault: { key: 'access_mode_default', with: 'access_mode', shape: accessModeP, empty: 'normal' },
  /** Seconds until the box returns to the default. */
  accessModeTimeout: { key: 'access_mode_timeout', with: 'access_mode', shape: amountP, empty: null },
  accessModeReceivedAt: keptField(performance.now()),
  /** `link.ts` has the field: the user types the code into it, and the handshake sends it. */
  roomCode: {
    key: 'room_code',
    shape: textP,
    take: (room: Room, code: string | null) => {
      room.roomCode = code;
      room.trigger('room_code', code);
    },
  },
  studentLock: {
    key: 'student_lock',
    shape: booleanP,
    empty: false,
    changed: (room: Room) => room.trigger('room_student_lock_changed'),
  },
  /** Presenters may not stop what another presenter shows. */
  presenterLock: { key: 'presenter_lock', shape: booleanP, empty: false },
  /** Nothing may be started, so that signage stays on the displays. */
  signageLock: {
    key: 'signage_lock',
    shape: booleanP,
    empty: false,
    changed: (room: Room) => room.trigger('signage_lock_changed'),
  },
};

export const getters = {
  isOpen: (room: Room) => room.accessMode === 'open',
};

export const methods = {
  /** Time-outs go to the box in minutes and come back in seconds. */
  setAccessMode: (room: Room, access_mode: AccessMode, timeout: number) =>
    room.request('set_access_mode', { access_mode, timeout }),
  resetAccessMode: (room: Room) => room.request('set_access_mode', { access_mode: room.accessModeDefault, version: 2 }),
};
