/*
 * Describes requests as plain data: the method, the path, the form of the data and a validator for
 * the reply. A row sends nothing itself. It reads what it needs from the client at the moment of
 * the call, such as the client id or the platform. `updateClient` has to gather facts first, so it
 * returns a promise of its description, while the other rows return theirs at once.
 */
import config from '../../../config/index.ts';
import { DefaultAnnouncementsConfig } from '../../../lib/enums/index.ts';
import { inTime } from '../../../lib/util/inTime.ts';
import {
  amountP,
  arrayP,
  booleanP,
  defaultP,
  objectP,
  orP,
  stringP,
  textP,
  yesP,
} from '../../../lib/validation/index.ts';
import { tolerantListP, tolerantMapP, recordWithP } from '../../../lib/validation/tolerant.ts';
import type { VideoChoice } from '../../session/data.ts';
import { path } from '../request.ts';
import type { Row } from './index.ts';

const FACTS_TIMEOUT_MS = 500;

/**
 * A missing or malformed text becomes undefined and doesn't fail the object around it.
 */
const maybeTextP = defaultP(undefined, textP);

/** The organisation's record. Fields that aren't listed here stay in it, too, such as the `enable_…` switches. */
export const organisationP = recordWithP(
  { id: textP },
  {
    name: stringP,
    subdomain: stringP,
    auth_type: stringP,
    auth_app_externally: yesP,
    market: stringP,
    country: stringP,
    integrations: stringP,
    hide_room_list: yesP,
    selected_locales: tolerantListP(stringP),
    /** Says which updates the desktop application for Windows downloads by itself. The organisation has chosen this. */
    auto_update_level: stringP,
    default_locale: stringP,
    chain_box_limit: amountP,
    clickview_integration_level: stringP,
    clickview_origin_web: stringP,
    asknicely_min_share_seconds: amountP,
    announcements_config: objectP({
      duration_max: defaultP(DefaultAnnouncementsConfig.duration_max, amountP),
      duration_min: defaultP(DefaultAnnouncementsConfig.duration_min, amountP),
      duration_step: defaultP(DefaultAnnouncementsConfig.duration_step, amountP),
      rotation_interval: defaultP(DefaultAnnouncementsConfig.rotation_interval, amountP),
    }),
    live_broadcast_config: objectP({ frame_rate: defaultP('', textP), quality: defaultP('', textP) }),
    video_config: tolerantMapP<VideoChoice>(
      objectP({
        default: maybeTextP,
        max: maybeTextP,
        force_default: defaultP(undefined, booleanP),
        set_at: maybeTextP,
      }),
    ),
    chrome_streaming_allow_1080p: yesP,
  },
);

/**
 * The id is required, because later requests need it. A missing name only becomes an empty text.
 */
const placeFields = { id: textP, name: defaultP('', stringP) };

/**
 * Builds the row for one action on a room. The action is part of the path, so the body is just an
 * empty object: `changeRoom('favourite')` with the id `a/b` gives PUT `rooms/a%2Fb/favourite`. As
 * the request is personal, code that awaits it doesn't go on if the user has signed out in the
 * meantime.
 */
const changeRoom = (change: string) =>
  ((_cloud, id: string) => ({
    method: 'PUT',
    path: path`rooms/${id}/${change}`,
    kind: 'json',
    data: {},
    personal: true,
  })) satisfies Row;

/** Requests about organisations, rooms, this client, and the network. */
export const rooms = {
  getOrganisation: (_cloud, id: string) => ({
    method: 'GET',
    path: path`organisations/${id}`,
    kind: 'query',
    data: {},
    reply: objectP({ organisation: organisationP }),
  }),
  // With GET and `query`, `encode` puts the subdomain into the address and leaves the body
  // undefined.
  searchOrganisations: (_cloud, subdomain: string) => ({
    method: 'GET',
    path: 'organisations',
    kind: 'query',
    data: { subdomain },
    reply: objectP({ organisations: tolerantListP(organisationP) }),
  }),
  // Both ids are required, so a reply with only one of them fails the check.
  lookupShort: (_cloud, short: string) => ({
    method: 'GET',
    path: path`rooms/lookup/${short}`,
    kind: 'query',
    data: {},
    reply: objectP({ organisation_id: textP, room_id: textP }),
  }),
  getRoomGroups: (_cloud, leaves_only: boolean) => ({
    method: 'GET',
    path: 'room_groups',
    kind: 'query',
    data: { leaves_only },
    reply: objectP({ room_groups: tolerantListP(objectP(placeFields)) }),
  }),
  // A room whose group is missing or malformed gets null as its `room_group_id`, but a room
  // without an id fails its check.
  getAssignableRooms: (_cloud, room_group_id: string | null) => ({
    method: 'GET',
    path: 'rooms/assignable',
    kind: 'query',
    data: { room_group_id },
    reply: objectP({ rooms: tolerantListP(objectP({ ...placeFields, room_group_id: defaultP(null, textP) })) }),
  }),
  favouriteRoom: changeRoom('favourite'),
  unfavouriteRoom: changeRoom('unfavourite'),
  setDefaultRoom: changeRoom('set_default'),
  removeDefaultRoom: changeRoom('remove_default'),
  visitRoom: changeRoom('visit'),
  unvisitRoom: changeRoom('unvisit'),
  getReflectInfo: ({ currentUser }) => ({
    method: 'GET',
    path: 'heartbeating_room_ips',
    kind: 'query',
    data: { client_id: currentUser.clientId },
    reply: objectP({ box_ips: tolerantListP(stringP) }),
  }),
  updateClient: async ({ network, platform }) => {
    // The facts are gathered side by side, so the wait is as long as the slowest of them. Only
    // `systemInfo` has a time limit and a fallback. If another one rejects, the whole call rejects
    // and no request is sent.
    const [hardware_id, info, local_ip, os_version_friendly] = await Promise.all([
      platform.hardwareId,
      // Some systems need many seconds for these facts, and the first alarm can come only after the registration. So
      // register without them then. The next registration has them.
      inTime(Promise.resolve(platform.systemInfo), FACTS_TIMEOUT_MS).catch(() => undefined),
      network.getLocalIpAddress(),
      platform.osVersionFriendly,
    ]);
    // If the system's facts came too late, `info` is undefined, and `JSON.stringify` leaves the
    // key out of the body. The version's parts are joined into one text: 10, 0 and 3 become
    // `10.0.3`.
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
      // The client needs `auth_token` for the connection over which the backend reports changes. It may be missing.
      reply: objectP({ client: objectP({ id: textP, auth_token: defaultP(undefined, stringP) }) }),
      redact: true,
      timeout: 8000,
    };
  },
  // Works without a stored organisation, too: `organisation_id` is undefined then. The level, the
  // address and the message become null if they are missing or malformed, so callers have one
  // empty value to test for.
  versionCheck: ({ platform, session }) => ({
    method: 'GET',
    path: 'versions/client',
    kind: 'query',
    data: {
      organisation_id: session.read('organisation')?.id,
      platform: platform.platform,
      version: config.appVersion,
    },
    reply: objectP({
      update_available: yesP,
      outdated_level: defaultP(null, stringP),
      update_url: defaultP(null, stringP),
      message: defaultP(null, stringP),
    }),
  }),
  // Has no `reply`, so the content of the answer isn't checked. The limit of 2 seconds, instead of
  // the usual 15, lets a dead connection show early.
  ping: () => ({ method: 'GET', path: 'ping', kind: 'query', data: {}, timeout: 2000 }),
  // Sends no data, so `encode` gives neither a query nor a body. `urls` may be one text or a list,
  // as WebRTC accepts both. The name and the credential may be missing, because STUN servers
  // usually need none.
  getIceServers: () => ({
    method: 'GET',
    path: 'ice_servers',
    kind: 'json',
    reply: objectP({
      ice_servers: tolerantListP(
        objectP({ urls: orP(stringP, arrayP(stringP)), username: maybeTextP, credential: maybeTextP }),
      ),
    }),
    redact: true, // keeps the passwords of relay servers out of the log
  }),
} satisfies Record<string, Row>;
