/*
 * Keeps live broadcasts in the shared state. Starting one appends a record with a new id, and
 * stopping it only sets a flag on that record, so stopped broadcasts stay in the list. The groups
 * offered as targets are seeded here but listed by the helper that comes from the announcements.
 */
import type { Subject } from '../subject.ts';
import { group, listGroups, type AnnouncementGroup } from './announcements.ts';

interface Broadcast {
  id: string;
  live_broadcast_group_id: string;
  session_id: string;
  is_stopped: boolean;
}

declare module '../state.ts' {
  interface Data {
    live_broadcasts: Broadcast[];
    video_announcement_groups: AnnouncementGroup[];
  }
}

/** Live announcements: users send live video to many rooms. */
export default {
  seed: () => ({
    live_broadcasts: [],
    video_announcement_groups: [group('1', 'Both Labs', '1', '7'), group('2', 'First Floor', '5', '6')],
  }),
  routes: {
    'GET video_announcement_groups': (call) => ({
      video_announcement_groups: listGroups(call, 'video_announcement_groups'),
    }),
    'POST live_broadcasts': ({ body, state }) => {
      const { live_broadcast_group_id, session_id } = body;
      const live_broadcast = { id: state.nextId(), live_broadcast_group_id, session_id, is_stopped: false };
      state.data.live_broadcasts.push(live_broadcast);
      return { live_broadcast };
    },
    'POST live_broadcasts/:id/stop': ({ params, state }) => {
      const broadcast = state.data.live_broadcasts.find(({ id }) => id === params.id);
      // An unknown id is ignored, and stopping twice changes nothing, so the caller gets the same
      // reply in each case.
      if (broadcast) broadcast.is_stopped = true;
    },
  },
} satisfies Subject;
