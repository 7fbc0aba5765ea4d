import type { RoomConfigurationType, RoomType } from '../../../lib/enums/index.ts';
import {
  and2P,
  anyRecordP,
  arrayP,
  defaultP,
  ifMissingP,
  fieldsP,
  nullableP,
  objectP,
  optionalP,
  recordP,
  stringP,
  strLiteralP,
  textP,
  unknownP,
  type Validated,
  type Validator,
  yesP,
} from '../../../lib/validation/index.ts';
import { tolerantListP, tolerantMapP } from '../../../lib/validation/tolerant.ts';
import type { Row } from './index.ts';

const proxyP = fieldsP({ auth: stringP });
const absentOr = <Value>(validator: Validator<Value>) => optionalP(nullableP(validator));

/** The settings that a profile has for new boxes. If one has the wrong shape, the client ignores the whole profile. */
const boxSettings = {
  display_settings: absentOr(anyRecordP),
  /** The firmware for each update type. Each box reports its own update type. */
  firmware: absentOr(recordP(fieldsP({ url: stringP, version: stringP }))),
  network_settings: absentOr(fieldsP({ iface: unknownP })),
  proxy_settings: ifMissingP({ auth: 'none' }, proxyP),
  time_settings: absentOr(anyRecordP),
};

const boxSetupProfileP = fieldsP({
  ...boxSettings,
  id: textP,
  name: defaultP('', stringP),
  profile_type: strLiteralP('box_setup'),
  available_mac_addresses: ifMissingP([], tolerantListP(stringP)),
  enable_manual_iface_selection: yesP,
  /**
   * Says how the user names the room of the new boxes: by choosing it from a list, by typing its name, or not at all.
   */
  locate_mode: defaultP('', stringP),
  /** Settings for boxes whose version lies between `gt` and `lt`. They replace only the settings that they contain. */
  overrides: ifMissingP(
    [],
    arrayP(
      objectP({
        gt: absentOr(stringP),
        lt: absentOr(stringP),
        settings: and2P(objectP({ ...boxSettings, proxy_settings: optionalP(proxyP) }), anyRecordP),
      }),
    ),
  ),
  /** The password for each box's web console, by the box's MAC address. */
  webconsole_passwords: ifMissingP({}, tolerantMapP(stringP)),
});
export type BoxSetupProfile = Validated<typeof boxSetupProfileP>;

const activationProfileP = fieldsP({
  id: textP,
  name: defaultP('', stringP),
  /** The client knows only "display_activation". If the user chooses a profile of another type, it shows an error. */
  profile_type: stringP,
  room_configuration: defaultP('', stringP),
});
export type ActivationProfile = Validated<typeof activationProfileP>;

/** A set of settings, which the user chooses before setting up new boxes or activating a display. */
export type SetupProfile = BoxSetupProfile | ActivationProfile;

export const isInstallation = (profile: SetupProfile): profile is BoxSetupProfile =>
  profile.profile_type === 'box_setup';

/** The room that a new display gets. `room_configuration` decides which of the other fields are set. */
export interface DisplayActivationLocation {
  room_configuration: RoomConfigurationType;
  room_group_id?: string;
  room_id?: string;
  room_name?: string;
  room_type?: RoomType;
}

/** The room of new boxes, as the client reports it to the backend. */
export interface BoxSetupLocation {
  /** The room's id, or the name of a new room. */
  identifier: string;
  mode: string;
  room_group_id: string | null;
  room_type: RoomType;
}

/**
 * The report to the backend about boxes that were set up. The keys of `notes` and `wifi_mac_addresses` are the boxes'
 * MAC addresses.
 */
export interface BoxSetupAudit {
  location: BoxSetupLocation;
  mac_addresses: string[];
  notes: Record<string, string>;
  wifi_mac_addresses: Record<string, string>;
}

export const boxSetup = {
  getBoxSetupProfiles: () => ({
    method: 'GET',
    path: 'box_setup/profiles',
    kind: 'query',
    reply: objectP({ profiles: ifMissingP([], tolerantListP(boxSetupProfileP)) }),
    redact: true,
  }),
  getDisplayActivationProfiles: () => ({
    method: 'GET',
    path: 'display_activation/profiles',
    kind: 'query',
    reply: objectP({ profiles: ifMissingP([], tolerantListP(activationProfileP)) }),
    redact: true,
  }),
  getDisplayActivationStatus: (_cloud, mac_address: string) => ({
    method: 'GET',
    path: 'boxes/activation_status',
    kind: 'query',
    data: { mac_address },
    // The display is being activated already, so an odd answer is no failure. Only the progress is unknown.
    reply: defaultP({ status: '' }, objectP({ status: stringP })),
    log: false,
  }),
  sendBoxSetupAudit: (
    _cloud,
    { location, mac_addresses, notes, wifi_mac_addresses }: BoxSetupAudit,
    box_setup_profile_id: string,
  ) => ({
    method: 'POST',
    path: 'boxes/setup_audit',
    kind: 'json',
    data: { box_setup_profile_id, location, mac_addresses, notes, wifi_mac_addresses },
  }),
  sendDisplayActivationAudit: (
    _cloud,
    { location, mac_address }: { location: DisplayActivationLocation; mac_address: string },
    display_activation_profile_id: string,
  ) => ({
    method: 'POST',
    path: 'boxes/activation_audit',
    kind: 'json',
    data: { display_activation_profile_id, location, mac_address },
  }),
  sendDisplayActivationAuditCode: (
    _cloud,
    { code, location }: { code: string; location: DisplayActivationLocation },
    display_activation_profile_id: string,
  ) => ({
    method: 'POST',
    path: 'boxes/activation_audit',
    kind: 'json',
    data: { code, display_activation_profile_id, location },
    // The display is being activated now, even if the answer doesn't say which display this is.
    reply: defaultP({ mac_address: null }, objectP({ mac_address: stringP })),
  }),
} satisfies Record<string, Row>;
