import { enumerate, type ValueOf } from './values.ts';

/** The steps of the setup wizard, as they appear in the address. */
export const BoxSetupWizardSteps = enumerate(
  'profile',
  'box_setup_locate',
  'box_setup_apply',
  'display_activation_code',
  'display_activation_locate',
  'display_activation_apply',
  'display_activation_status',
);
export type BoxSetupWizardStep = ValueOf<typeof BoxSetupWizardSteps>;

export const ProfileTypes = enumerate('display_activation', 'box_setup');

/** The ways in which a display gets its room when it is activated. The chosen setup profile names one of them. */
export const RoomConfigurationTypes = enumerate(
  'existing_room',
  'new_room',
  'new_room_with_default_name',
  'new_room_with_group',
);
export type RoomConfigurationType = ValueOf<typeof RoomConfigurationTypes>;

export const RoomTypes = enumerate('classroom', 'common_area');
export type RoomType = ValueOf<typeof RoomTypes>;
