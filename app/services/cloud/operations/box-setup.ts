import type CloudClient from '../client.ts';
import type { ApiRequest } from '../request.ts';

export type SetupProfile = Record<string, unknown> & { id: string; name: string; profile_type: string };

interface SetupAudit {
  location: string;
  mac_addresses: string[];
  notes: string;
  wifi_mac_addresses: string[];
}

const activationAudit = <Reply>(data: Record<string, unknown>): ApiRequest<Reply> => ({
  method: 'POST',
  path: 'boxes/activation_audit',
  kind: 'json',
  data,
});

export const boxSetup = {
  getBoxSetupProfiles: (): ApiRequest<{ profiles: SetupProfile[] }> => ({
    method: 'GET',
    path: 'box_setup/profiles',
    kind: 'query',
    redact: true,
  }),
  getDisplayActivationProfiles: (): ApiRequest<{ profiles: SetupProfile[] }> => ({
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
  }),
  sendBoxSetupAudit: (_cloud: CloudClient, audit: SetupAudit, box_setup_profile_id: string): ApiRequest => ({
    method: 'POST',
    path: 'boxes/setup_audit',
    kind: 'json',
    data: { box_setup_profile_id, ...audit },
  }),
  sendDisplayActivationAudit: (
    _cloud: CloudClient,
    audit: { location: string; mac_address: string },
    display_activation_profile_id: string,
  ) => activationAudit({ display_activation_profile_id, ...audit }),
  sendDisplayActivationAuditCode: (
    _cloud: CloudClient,
    audit: { code: string; location: string },
    display_activation_profile_id: string,
  ) => activationAudit<{ mac_address: string }>({ display_activation_profile_id, ...audit }),
};
