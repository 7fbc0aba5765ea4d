import config from '../../../config/index.ts';
import type { OrganisationData } from '../../session/data.ts';
import type CloudClient from '../client.ts';
import { path, type ApiRequest } from '../request.ts';

interface PlainRoom {
  id: string;
  name: string;
  room_group_id: string | null;
}

const changeRoom =
  (change: string) =>
  (_cloud: CloudClient, id: string): ApiRequest => ({
    method: 'PUT',
    path: path`rooms/${id}/${change}`,
    kind: 'json',
    data: {},
    personal: true,
  });

/** The organisation, its rooms, and this client's place among them. */
export const rooms = {
  getOrganisation: (_cloud: CloudClient, id: string): ApiRequest => ({
    method: 'GET',
    path: path`organisations/${id}`,
    kind: 'query',
    data: {},
  }),
  searchOrganisations: (_cloud: CloudClient, subdomain: string): ApiRequest<{ organisations: OrganisationData[] }> => ({
    method: 'GET',
    path: 'organisations',
    kind: 'query',
    data: { subdomain },
  }),
  lookupShort: (_cloud: CloudClient, short: string): ApiRequest<{ organisation_id: string; room_id: string }> => ({
    method: 'GET',
    path: path`rooms/lookup/${short}`,
    kind: 'query',
    data: {},
  }),
  getRoomGroups: (
    _cloud: CloudClient,
    leaves_only: boolean,
  ): ApiRequest<{ room_groups: { id: string; name: string }[] }> => ({
    method: 'GET',
    path: 'room_groups',
    kind: 'query',
    data: { leaves_only },
  }),
  getAssignableRooms: (_cloud: CloudClient, room_group_id: string | null): ApiRequest<{ rooms: PlainRoom[] }> => ({
    method: 'GET',
    path: 'rooms/assignable',
    kind: 'query',
    data: { room_group_id },
  }),
  favouriteRoom: changeRoom('favourite'),
  unfavouriteRoom: changeRoom('unfavourite'),
  setDefaultRoom: changeRoom('set_default'),
  removeDefaultRoom: changeRoom('remove_default'),
  visitRoom: changeRoom('visit'),
  unvisitRoom: changeRoom('unvisit'),
  getReflectInfo: ({ currentUser }: CloudClient): ApiRequest<{ box_ips: string[] }> => ({
    method: 'GET',
    path: 'heartbeating_room_ips',
    kind: 'query',
    data: { client_id: currentUser.clientId },
  }),
  updateClient: async ({ network, platform }: CloudClient): Promise<ApiRequest> => {
    const [hardware_id, info, local_ip, os_version_friendly] = await Promise.all([
      platform.hardwareId,
      platform.systemInfo,
      network.getLocalIpAddress(),
      platform.osVersionFriendly,
    ]);
    const client = {
      app_version: config.appVersion,
      hardware_id,
      info,
      local_ip,
      os_version: platform.osVersion.join('.'),
      os_version_friendly,
      platform: platform.platform,
      sub_platform: platform.subPlatform,
    };
    return {
      method: 'POST',
      path: 'events/update_client',
      kind: 'json',
      data: { client },
      // The reply brings the token for the sync link.
      redact: true,
      timeout: 8000,
    };
  },
  versionCheck: ({
    platform,
    session,
  }: CloudClient): ApiRequest<{
    update_available: boolean;
    outdated_level?: string;
    update_url?: string;
    message?: string;
  }> => ({
    method: 'GET',
    path: 'versions/client',
    kind: 'query',
    data: {
      organisation_id: session.read('organisation')?.id,
      platform: platform.platform,
      version: config.appVersion,
    },
  }),
  ping: (): ApiRequest => ({ method: 'GET', path: 'ping', kind: 'query', data: {}, timeout: 2000 }),
  getIceServers: (): ApiRequest<{ ice_servers: RTCIceServer[] }> => ({
    method: 'GET',
    path: 'ice_servers',
    kind: 'json',
  }),
};
