import type { Subject } from '../subject.ts';

/** Live video to many rooms. */
export default {
  routes: {
    'GET video_announcement_groups': () => ({ video_announcement_groups: [] }),
    'POST live_broadcasts': ({ state }) => ({ live_broadcast: { id: state.nextId() } }),
    'POST live_broadcasts/:id/stop': () => undefined,
  },
} satisfies Subject;
