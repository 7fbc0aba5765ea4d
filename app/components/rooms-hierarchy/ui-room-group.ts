import { tracked } from '@glimmer/tracking';
import type RoomGroup from '../../models/room-group.ts';

/** A group as a list shows it. Rooms outside every group form one of their own, whose id is null. */
export default class UiRoomGroup {
  @tracked emergency: boolean;

  constructor(
    readonly roomGroup: RoomGroup | null,
    emergency: boolean,
    private otherRooms: () => string,
  ) {
    this.emergency = emergency;
  }

  get id() {
    return this.roomGroup?.id ?? null;
  }

  get name() {
    return this.roomGroup?.name ?? this.otherRooms();
  }
}
