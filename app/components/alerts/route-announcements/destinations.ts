import { tracked } from '@glimmer/tracking';
import { findRoomsInRoomGroup } from '../../../lib/util/findRoomsInRoomGroup.ts';
import type AnnouncementGroup from '../../../models/announcement-group.ts';
import type RoomGroup from '../../../models/room-group.ts';
import type Room from '../../../models/room.ts';
import type VideoAnnouncementGroup from '../../../models/video-announcement-group.ts';

export type GroupType = 'text' | 'video';
export type Group = AnnouncementGroup | VideoAnnouncementGroup;

const SUPPORT = { text: 'supports_text_notifications', video: 'supports_video_announcements' } as const;

export const isRoomUnavailable = (type: GroupType, room: Room) => !room[SUPPORT[type]];

export const isGroupUnavailable = (type: GroupType, { boxes }: Group) =>
  !boxes?.length || boxes.some((box) => !box[SUPPORT[type]]);

/**
 * Returns the rooms of a room group and of all groups below it, except rooms that can't show announcements of this type
 * (text or video).
 */
export const roomsOf = (type: GroupType, { id, descendant_ids }: RoomGroup, rooms: Room[]) =>
  findRoomsInRoomGroup({ id: id ?? '', descendant_ids: descendant_ids ?? [] }, rooms, (room) =>
    isRoomUnavailable(type, room),
  ).roomsInRoomGroup;

/** Where an announcement goes: to one announcement group, or to any number of locations and rooms. */
export default class Destinations {
  @tracked announcementGroup: Group | null = null;
  @tracked roomGroups: RoomGroup[] = [];
  @tracked rooms: Room[] = [];

  reset = () => this.take(new Destinations());

  take({ announcementGroup, roomGroups, rooms }: Destinations) {
    this.announcementGroup = announcementGroup;
    this.roomGroups = roomGroups;
    this.rooms = rooms;
  }

  chooseGroup = (group: Group) => {
    this.reset();
    this.announcementGroup = group;
  };

  toggleRoom = (room: Room) => {
    this.announcementGroup = null;
    this.rooms = toggled(this.rooms, room);
  };

  /** Chooses or removes a location. The rooms and groups inside it leave the list, because the location covers them. */
  toggleRoomGroup(group: RoomGroup, type: GroupType) {
    this.announcementGroup = null;
    const covered = roomsOf(type, group, this.rooms);
    this.rooms = this.rooms.filter((room) => !covered.includes(room));
    const others = this.roomGroups.filter(({ ancestor_ids }) => !ancestor_ids?.includes(group.id ?? ''));
    this.roomGroups = toggled(others, group);
  }
}

const toggled = <Item>(list: Item[], item: Item) =>
  list.includes(item) ? list.filter((other) => other !== item) : [...list, item];
