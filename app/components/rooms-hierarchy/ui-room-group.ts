import type RoomGroup from '../../models/room-group.ts';

/** A group as a list shows it. Rooms outside every group form one of their own, whose id is null. */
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
