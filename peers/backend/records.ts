/** What the backend keeps. Ids are texts everywhere; the field names are those on the wire. */
export interface Organisation {
  id: string;
  name: string;
  subdomain: string;
  auth_type: string;
  market: 'education' | 'corporate';
  country: string;
  /**
   * Further settings are allowed but typed `unknown`, so code must check them before use.
   */
  [setting: string]: unknown;
}

export interface User {
  id: string;
  email: string;
  name: string;
  auth_token: string;
  eula: string | null;
  is_presenter: boolean;
  /**
   * The id of a room, compared with each room that the user is shown; null means no default.
   */
  default_room_id: string | null;
  client_pwa_version: string | null;
  locale_preference?: string;
  /**
   * Rights such as `is_admin` and `is_technician` are read through this, without a declaration of
   * their own.
   */
  [right: string]: unknown;
}

/** An account: what only the backend knows of a user. */
export interface Account {
  user: User;
  password: string;
  organisation_id: string;
  confirmed: boolean;
  /**
   * Ids of rooms. As a set, it takes the same room twice without a duplicate.
   */
  favourites: Set<string>;
  /** The outside services that this user has connected. */
  links: Set<string>;
}

export interface Guest {
  id: string;
  code: string;
  authentication_token: string;
  organisation_id: string;
  /**
   * Null lets the guest see all rooms of the organisation; an id narrows the view to that room.
   */
  room_id: string | null;
  is_presenter: boolean;
  is_box_setup_user: boolean;
  eula: string | null;
  connect_to_sync_client_service: boolean;
}

export interface RoomGroup {
  id: string;
  organisation_id: string;
  name: string;
  parent_id: string | null;
  root_id: string;
  ancestor_ids: string[];
  descendant_ids: string[];
  /**
   * Must agree with the groups that exist: `leaves_only` trusts this flag and doesn't look for
   * children.
   */
  has_children: boolean;
  has_rooms: boolean;
}

export interface Room {
  id: string;
  organisation_id: string;
  name: string;
  short: string;
  room_group_id: string | null;
  ip_address: string;
  is_online: boolean;
  type: string | null;
  /**
   * For a combination, the ids of the rooms that it was made from.
   */
  room_ids: string[];
  screens: { room_position: number; screen_name: string; supports_vp9: boolean }[];
  [detail: string]: unknown;
}

export interface Message {
  id: string;
  organisation_id: string;
  author: string;
  /**
   * Stored as a path without a host, like `content`; the message routes put the address of the
   * backend in front.
   */
  avatar: string;
  content: string;
  subject: string;
  publish_at: string;
  /**
   * Null until the client sends `PUT messages/:id`, which sets the time.
   */
  opened_at: string | null;
  deleted_at: string | null;
}

export interface Client {
  id: string;
  auth_token: string;
  organisation_id: string;
}

export interface EmergencyType {
  id: string;
  name: string;
  deliver_to_devices: boolean;
  deliver_to_displays: boolean;
  splash_url: string;
}

export interface Emergency {
  id: string;
  organisation_id: string;
  emergency_type_id: string;
  category: string;
  message: string;
  client_message: string;
  created_at: string;
  is_cancelled: boolean;
  /** Null for the whole organisation. */
  room_group_id: string | null;
  splash_url: string;
  user_id: string;
  box_list: { id: unknown; ip_address: string; wildcard_hostname: unknown }[];
  notifications: { is_active: boolean }[];
  authentication_token: string;
  is_device_alert: boolean;
  is_display_alert: boolean;
}

export interface Playlist {
  id: string;
  user_id: string;
  name: string;
  video_playlist_items: object[];
}

/**
 * The names of these lists are also the names in control paths: `PATCH rooms/3` changes a record
 * of `rooms`. Handlers remove records by putting a new array in place, so read a list from here
 * each time instead of keeping a reference to it.
 */
export interface Data {
  organisations: Organisation[];
  accounts: Account[];
  guests: Guest[];
  room_groups: RoomGroup[];
  rooms: Room[];
  messages: Message[];
  clients: Client[];
  emergency_types: EmergencyType[];
  emergencies: Emergency[];
  playlists: Playlist[];
}
