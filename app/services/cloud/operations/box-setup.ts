import type { RoomConfigurationType, RoomType } from '../../../lib/enums/index.ts';
import type CloudClient from '../client.ts';
import type { ApiRequest } from '../request.ts';

interface Profile {
  id: string;
  name: string;
}

export interface BoxSetupProfile extends Profile {
  profile_type: 'box_setup';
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

interface SetupAudit {
  location: string;
  mac_addresses: string[];
  notes: string;
  wifi_mac_addresses: string[];
}

export const boxSetup = {
  getBoxSetupProfiles: (): ApiRequest<{ profiles: BoxSetupProfile[] }> => ({
    method: 'GET',
    path: 'box_setup/profiles',
    kind: 'query',
    redact: true,
  }),
  getDisplayActivationProfiles: (): ApiRequest<{ profiles: ActivationProfile[] }> => ({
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
  sendBoxSetupAudit: (_cloud: CloudClient, audit: SetupAudit, box_setup_profile_id: string): ApiRequest => ({
    method: 'POST',
    path: 'boxes/setup_audit',
    kind: 'json',
    data: { box_setup_profile_id, ...audit },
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
