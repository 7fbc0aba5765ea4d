import type { Subject } from '../subject.ts';

declare module '../room.ts' {
  interface State {
    usb_access: { session_id: string } | null;
  }
}

export default {
  state: () => ({ usb_access: null }),
} satisfies Subject;
