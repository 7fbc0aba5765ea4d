import { booleanP } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { changedP, fieldsP, textP } from '../shapes.ts';

const usbAccessP = changedP(fieldsP({ session_id: textP }), ({ session_id }) => ({ sessionId: session_id }));

export interface Events {
  usb_access_lost: [];
}

/** The USB devices of the room, which one client at a time may use. */
export const state = {
  usbAccess: {
    key: 'usb_access',
    shape: usbAccessP,
    empty: null,
    keeps: true,
    take: (room: Room, access: { sessionId: string } | null) => {
      const isOwn = (holder: typeof access) => holder !== null && holder.sessionId === room.id;
      // Nobody has it now, or another presenter has taken it over.
      if (isOwn(room.usbAccess) && !isOwn(access)) room.trigger('usb_access_lost');
      room.usbAccess = access;
    },
  },
  enableUsbPassthrough: { key: 'enable_usb_passthrough', shape: booleanP, empty: null },
};

export const getters = {
  hasUsbPassthrough: (room: Room) =>
    (room.enableUsbPassthrough ?? false) && room.currentUser.enableUsbPassthrough && room.hasUsbPassthroughFeature,
};

export const methods = {
  usbAccessAcquire: (room: Room) => room.request('usb_access_acquire'),
  usbAccessRelease: (room: Room) => room.request('usb_access_release'),
};
