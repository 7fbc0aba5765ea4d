/*
 * Stores text announcements and lists the groups of rooms they can go to. An announcement that
 * names an emergency is also added to that emergency's notifications, and the clients are told to
 * reload. Stopping one only marks its record, which stays in the list. `listGroups` and `group`
 * are exported because groups for video announcements have the same shape.
 */
import type { Call, Subject } from '../subject.ts';
import { account } from './accounts/seeds.ts';

/** A text announcement, as the client has sent it. */
interface Announcement {
  id: string;
  /**
   * Either one stored group, or a free choice of room groups and single rooms.
   */
  destinations: { broadcast_group_id: string } | { room_group_ids: string[]; room_ids: string[] };
  duration: number;
  emergency_id: string | null;
  message: string;
  is_stopped: boolean;
}

export interface AnnouncementGroup {
  id: string;
  organisation_id: string;
  name: string;
  room_ids: string[];
}

declare module '../state.ts' {
  interface Data {
    announcements: Announcement[];
    announcement_groups: AnnouncementGroup[];
  }
}

export const group = (id: string, name: string, ...room_ids: string[]) => ({
  id,
  name,
  organisation_id: '1',
  room_ids,
});

/** The groups of rooms to which an organisation can send announcements, with the boxes in these rooms. */
export function listGroups({ organisation, state }: Call, list: 'announcement_groups' | 'video_announcement_groups') {
  // `list` picks which of the two lists is read; the rest is the same for both.
  const { rooms, [list]: groups } = state.data;
  // Groups store room ids only, and the boxes are looked up at each request, so changes to a room
  // show at once. Ids without a room are left out, and a group without rooms, such as "Nobody
  // yet", gets an empty `boxes`. In the result `id` is the box and `room_id` the room.
  return groups
    .filter(({ organisation_id }) => organisation_id === organisation)
    .map(({ id, name, room_ids }) => ({
      id,
      name,
      boxes: rooms
        .filter((room) => room_ids.includes(room.id))
        .map(({ box_id, containerised, id: room_id, ip_address, ...room }) => ({
          id: box_id,
          containerised,
          ip_address,
          room_id,
          supports_text_notifications: room.supports_text_notifications,
          supports_video_announcements: room.supports_video_announcements,
        })),
    }));
}

/** Text announcements: users send a text to the displays of many rooms. */
export default {
  seed: () => ({
    accounts: [account(['Lena Moor', 'lena@harbourview.example', '1', { is_announcer: true, is_presenter: true }])],
    announcements: [],
    announcement_groups: [group('1', 'All Labs', '1', '7'), group('2', 'Old Displays', '8'), group('3', 'Nobody yet')],
  }),
  routes: {
    'GET announcement_groups': (call) => ({ announcement_groups: listGroups(call, 'announcement_groups') }),
    'POST notification_groups': ({ body, party, push, state }) => {
      const { destinations, duration, emergency_id, message } = body;
      const id = state.nextId();
      state.data.announcements.push({ id, destinations, duration, emergency_id, message, is_stopped: false });
      const now = new Date();
      // When no emergency has this id, the announcement is still stored and nothing else is added.
      state.data.emergencies
        .find((emergency) => emergency.id === emergency_id)
        ?.notifications.push({
          is_active: true,
          message,
          start_date: now.toISOString().slice(0, 10),
          start_time: now.getHours() * 3600 + now.getMinutes() * 60,
          user_name: party?.kind === 'user' ? party.account.user.name : null,
        });
      // Other announcements don't change any emergency, so there is nothing to reload.
      if (emergency_id) push('sync:emergencies');
      return { notification_group_id: id };
    },
    'POST notification_groups/:id/stop': ({ params, state }) => {
      const announcement = state.data.announcements.find(({ id }) => id === params.id);
      // An unknown id is passed over without an error.
      if (announcement) announcement.is_stopped = true;
    },
  },
} satisfies Subject;
