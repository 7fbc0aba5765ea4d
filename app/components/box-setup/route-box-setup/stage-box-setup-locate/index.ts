/*
 * Turns the profile's `locate_mode` into the fields that the page asks for, and the user's answers
 * into a location. `location` consults `question` again, so the fields shown also decide whether
 * the identifier is a room's id or a typed name.
 */
import { BoxSetupWizardSteps } from '../../../../lib/enums/index.ts';
import type { BoxSetupLocation, BoxSetupProfile } from '../../../../services/cloud/operations/box-setup.ts';
import LocateStage, { type Question } from '../locate-stage/index.gts';

/** The page of the set-up that asks the user for the room of the new boxes. */
export default class RouteBoxSetup_StageBoxSetupLocate extends LocateStage<BoxSetupProfile, BoxSetupLocation> {
  nextStage = BoxSetupWizardSteps.BOX_SETUP_APPLY;

  get question(): Question | null {
    switch (this.args.profile.locate_mode) {
      case 'none':
        return null;
      case 'free_form_no_locations':
        return { explanation: this.t('route_box_setup_stage_locate.enter_room_description'), roomName: true };
      case 'free_form_locations':
        return {
          explanation: this.t('route_box_setup_stage_locate.enter_select_room_description'),
          roomGroup: true,
          roomName: true,
        };
      case 'fixed':
        // The choice can change while the page is open: it starts with both fields during the
        // fetch, and an empty result leaves `room` alone.
        return this.hasRoomGroups
          ? {
              explanation: this.t('route_box_setup_stage_locate.select_room_location_description'),
              roomGroup: true,
              room: true,
            }
          : { explanation: this.t('route_box_setup_stage_locate.select_room_description'), room: true };
      default:
        return {};
    }
  }

  get needsRoomGroups() {
    return this.args.profile.locate_mode !== 'free_form_no_locations';
  }

  /** Is true if there are locations to choose from, and also while they are still being fetched. */
  private get hasRoomGroups() {
    return this.fetchRoomGroups.isRunning || this.roomGroups.length > 0;
  }

  get location(): BoxSetupLocation {
    // In mode `fixed`, a selected room with the id `r7` gives `r7`, and no selection gives an
    // empty string. Modes that ask for `roomName` pass on the text as typed.
    return {
      identifier: this.question?.room ? (this.selectedRoom?.id ?? '') : this.roomName,
      mode: this.args.profile.locate_mode,
      room_group_id: this.selectedRoomGroup?.id ?? null,
      room_type: this.roomType,
    };
  }
}
