import { action } from '@ember/object';
import { cached } from '@glimmer/tracking';
import { BoxSetupWizardSteps, RoomConfigurationTypes } from '../../../../lib/enums/index.ts';
import type { ActivationProfile, DisplayActivationLocation } from '../../../../services/cloud/operations/box-setup.ts';
import LocateStage, { type Question } from '../locate-stage/index.gts';
import type { Place } from '../place-select/index.gts';

const { EXISTING_ROOM, NEW_ROOM, NEW_ROOM_WITH_DEFAULT_NAME, NEW_ROOM_WITH_GROUP } = RoomConfigurationTypes;

/** In the list of locations, one entry stands for all rooms without a location. This is its id. */
const OTHER_ROOMS = 'other-rooms';

/** The page of the set-up that asks the user for the room of the new display. */
export default class RouteBoxSetup_StageDisplayActivationLocate extends LocateStage<
  ActivationProfile,
  DisplayActivationLocation
> {
  nextStage = BoxSetupWizardSteps.DISPLAY_ACTIVATION_APPLY;

  #otherRooms?: Promise<Place[]>;

  get question(): Question | null {
    switch (this.args.profile.room_configuration) {
      case NEW_ROOM_WITH_DEFAULT_NAME:
        return null;
      case NEW_ROOM:
        return {
          explanation: this.t('route_display_activation_stage_locate.enter_room_description'),
          roomName: true,
        };
      case NEW_ROOM_WITH_GROUP:
        return {
          explanation: this.t('route_display_activation_stage_locate.enter_select_room_description'),
          roomGroup: true,
          roomName: true,
        };
      case EXISTING_ROOM:
        return {
          explanation: this.t('route_display_activation_stage_locate.select_room_description'),
          roomGroup: true,
          room: true,
        };
      default:
        return {};
    }
  }

  get location(): DisplayActivationLocation | null {
    const { room_configuration } = this.args.profile;
    const newRoom = { room_name: this.roomName.trim(), room_type: this.roomType };
    switch (room_configuration) {
      case NEW_ROOM_WITH_DEFAULT_NAME:
        return { room_configuration };
      case NEW_ROOM:
        return { room_configuration, ...newRoom };
      case NEW_ROOM_WITH_GROUP:
        return { room_configuration, room_group_id: this.selectedRoomGroup?.id, ...newRoom };
      case EXISTING_ROOM:
        return { room_configuration, room_id: this.selectedRoom?.id };
      default:
        return null;
    }
  }

  get needsRoomGroups() {
    return Boolean(this.question?.roomGroup);
  }

  /**
   * Offers only the location where this device is. If that is unknown, offers all locations that the user belongs to.
   */
  get searchedRoomGroups() {
    const { preferredRoomGroupIds } = this.currentUser;
    return this.roomGroups.filter(({ id }) => preferredRoomGroupIds.includes(String(id)));
  }

  @cached
  get offeredRoomGroups() {
    const offersOthers = this.question?.room && !this.currentUser.currentLocationId;
    const name = this.t('route_box_setup_stage_display_activation_locate.other_rooms');
    return [...this.searchedRoomGroups, ...(offersOthers ? [{ id: OTHER_ROOMS, name }] : [])];
  }

  get hasNoRooms() {
    return this.selectedRoomGroup !== undefined && !this.fetchRooms.isRunning && this.rooms.length === 0;
  }

  @action
  async load() {
    if (this.question?.room) {
      this.#otherRooms = this.fetchOtherRooms();
      // Ignore a failure here. `roomsOf` returns the same promise when the user chooses the entry for these rooms, and
      // the page then shows the error.
      this.#otherRooms.catch(() => {});
    }
    await super.load();
  }

  private async fetchOtherRooms() {
    const { rooms } = await this.cloud.getAssignableRooms(null);
    return rooms.filter(({ room_group_id }) => !room_group_id);
  }

  roomsOf(roomGroupId: string | null) {
    return roomGroupId === OTHER_ROOMS && this.#otherRooms ? this.#otherRooms : super.roomsOf(roomGroupId);
  }
}
