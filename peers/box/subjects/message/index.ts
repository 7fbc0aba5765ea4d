/*
 * Keeps one message per room, with the id and name of the presenter's device that sent it. A new
 * message replaces the earlier one, and an empty text sets null.
 */
import type { Subject } from '../../subject.ts';

declare module '../../room.ts' {
  interface State {
    message: { id: string; message: string; name: string } | null;
  }
}

export default {
  state: () => ({ message: null }),
  requests: {
    set_message: {
      must: { message: 'string' },
      isForPresenters: true,
      versions: [1, 1],
      answer: (room, { data, device: { id, name } }) => {
        const message = String(data.message);
        room.set({ message: message ? { id, message, name } : null });
      },
    },
  },
} satisfies Subject;
