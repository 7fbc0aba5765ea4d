import type RoomGroup from '../../../models/room-group.ts';

/** A group in the list. The group with the id null holds all rooms without a group. */
export default class UiRoomGroup {
  constructor(
    readonly roomGroup: RoomGroup | null,
    readonly emergency: boolean,
    private otherRooms: () => string,
  ) {}

  get id() {
    return this.roomGroup?.id ?? null;
  }

  get name() {
    return this.roomGroup?.name ?? this.otherRooms();
  }
}
