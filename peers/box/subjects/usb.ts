import type { Room } from '../room.ts';
import type { Subject } from '../subject.ts';
import type { Device } from '../types.ts';

declare module '../room.ts' {
  interface State {
    enable_usb_passthrough: boolean;
    /** The client that may use the USB devices at the box. */
    usb_access: { session_id: string } | null;
  }
}

function release(room: Room, device: Device) {
  if (room.state.usb_access?.session_id === device.id) room.set({ usb_access: null });
}

export default {
  state: () => ({ enable_usb_passthrough: true, usb_access: null }),
  onLeave: release,
  onEmpty: ({ state }) => void (state.usb_access = null),
  requests: {
    /** The presenter who asks last gets the USB devices. */
    usb_access_acquire: {
      isForPresenters: true,
      versions: [1, 1],
      answer: (room, { device }) => room.set({ usb_access: { session_id: device.id } }),
    },
    usb_access_release: { answer: (room, { device }) => release(room, device) },
  },
} satisfies Subject;
