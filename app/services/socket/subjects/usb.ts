import { booleanP, changedP, fieldsP, textP } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';

const usbAccessP = changedP(fieldsP({ session_id: textP }), ({ session_id }) => ({ sessionId: session_id }));

export interface Events {
  usb_access_lost: [];
}

/** Which client uses the room's USB devices. Only one client can use them at a time. */
export const state = {
  usbAccess: {
    key: 'usb_access',
    shape: usbAccessP,
    empty: null,
    keeps: true,
    take: (socket: SocketService, access: { sessionId: string } | null) => {
      const isOwn = (holder: typeof access) => holder !== null && holder.sessionId === socket.id;
      if (isOwn(socket.usbAccess) && !isOwn(access)) socket.trigger('usb_access_lost');
      socket.usbAccess = access;
    },
  },
  enableUsbPassthrough: { key: 'enable_usb_passthrough', shape: booleanP, empty: null },
};

export const getters = {
  hasUsbPassthrough: (socket: SocketService) =>
    (socket.enableUsbPassthrough ?? false) &&
    socket.currentUser.enableUsbPassthrough &&
    socket.hasUsbPassthroughFeature,
};

export const methods = {
  usbAccessAcquire: (socket: SocketService) => socket.request('usb_access_acquire'),
  usbAccessRelease: (socket: SocketService) => socket.request('usb_access_release'),
};
