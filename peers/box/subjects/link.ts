/*
 * Keeps one link per room, with the id and name of the device that set it. A new link replaces the
 * old one, and an empty link sets null.
 */
import type { Subject } from '../subject.ts';

declare module '../room.ts' {
  interface State {
    link_v2: { id: string; link: string; name: string } | null;
  }
}

export default {
  state: () => ({ link_v2: null }),
  requests: {
    set_link: {
      must: { link: 'string' },
      answer: (room, { data, device: { id, name } }) => {
        const link = String(data.link);
        room.set({ link_v2: link ? { id, link, name } : null });
      },
    },
  },
} satisfies Subject;
