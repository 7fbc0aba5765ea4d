import type { Subject } from '../subject.ts';

/** Texts for the displays of many rooms. */
export default {
  routes: {
    'GET announcement_groups': () => ({ announcement_groups: [] }),
    'POST notification_groups': ({ state }) => ({ notification_group_id: state.nextId() }),
    'POST notification_groups/:id/stop': () => undefined,
  },
} satisfies Subject;
