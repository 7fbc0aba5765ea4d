import type { RoomConfigurationType, RoomType } from '../../../lib/enums/index.ts';
import type CloudClient from '../client.ts';
import type { ApiRequest } from '../request.ts';

interface Profile {
  id: string;
  name?: string | null;
}

/** What a new box is told. It knows what these records mean. */
interface BoxSettings {
  display_settings?: object;
  /** By the kind of update that a box takes. */
  firmware?: Record<string, { url: string; version: string }>;
  network_settings?: { iface: string };
  proxy_settings: { auth: string };
  time_settings?: object;
}

export interface BoxSetupProfile extends Profile, BoxSettings {
  profile_type: 'box_setup';
  available_mac_addresses: string[];
  enable_manual_iface_selection: boolean;
  /** How the new boxes are given their room. */
  locate_mode: string;
  /** Other settings for boxes whose version lies between the two, both excluded. */
  overrides: { gt?: string; lt?: string; settings: Partial<BoxSettings> }[];
  /** By the MAC address of the box. */
  webconsole_passwords: Record<string, string>;
}

export interface ActivationProfile extends Profile {
  profile_type: 'display_activation';
  room_configuration: RoomConfigurationType;
}

/** How the administrators want new devices to be set up. */
export type SetupProfile = BoxSetupProfile | ActivationProfile;

/** Which room an activated display belongs to. Each configuration has its own fields. */
export interface DisplayActivationLocation {
  room_configuration: RoomConfigurationType;
  room_group_id?: string;
  room_id?: string;
  room_name?: string;
  room_type?: RoomType;
}

/** Where the new boxes are. */
export interface BoxSetupLocation {
  /** The room's id, or the name of a new room. */
  identifier: string;
  mode: string;
  room_group_id: string | null;
  room_type: RoomType;
}

/** What the backend hears of boxes that were set up. Notes and Wi-Fi addresses are by MAC address. */
export interface BoxSetupAudit {
  location: BoxSetupLocation;
  mac_addresses: string[];
  notes: Record<string, string>;
  wifi_mac_addresses: Record<string, string>;
}

export const boxSetup = {
  getBoxSetupProfiles: (): ApiRequest<{ profiles?: BoxSetupProfile[] | null }> => ({
    method: 'GET',
    path: 'box_setup/profiles',
    kind: 'query',
    redact: true,
  }),
  getDisplayActivationProfiles: (): ApiRequest<{ profiles?: ActivationProfile[] | null }> => ({
    method: 'GET',
    path: 'display_activation/profiles',
    kind: 'query',
    redact: true,
  }),
  getDisplayActivationStatus: (_cloud: CloudClient, mac_address: string): ApiRequest<{ status: string }> => ({
    method: 'GET',
    path: 'boxes/activation_status',
    kind: 'query',
    data: { mac_address },
    log: false,
  }),
  sendBoxSetupAudit: (
    _cloud: CloudClient,
    { location, mac_addresses, notes, wifi_mac_addresses }: BoxSetupAudit,
    box_setup_profile_id: string,
  ): ApiRequest => ({
    method: 'POST',
    path: 'boxes/setup_audit',
    kind: 'json',
    data: { box_setup_profile_id, location, mac_addresses, notes, wifi_mac_addresses },
  }),
  sendDisplayActivationAudit: (
    _cloud: CloudClient,
    { location, mac_address }: { location: DisplayActivationLocation; mac_address: string },
    display_activation_profile_id: string,
  ): ApiRequest => ({
    method: 'POST',
    path: 'boxes/activation_audit',
    kind: 'json',
    data: { display_activation_profile_id, location, mac_address },
  }),
  sendDisplayActivationAuditCode: (
    _cloud: CloudClient,
    { code, location }: { code: string; location: DisplayActivationLocation },
    display_activation_profile_id: string,
  ): ApiRequest<{ mac_address: string }> => ({
    method: 'POST',
    path: 'boxes/activation_audit',
    kind: 'json',
    data: { code, display_activation_profile_id, location },
  }),
};
