import type RoomGroup from '../../../models/room-group.ts';

/** A group in the list. The rooms without a group are listed in one with the id null. */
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
