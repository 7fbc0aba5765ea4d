/*
 * Builds the list of applets while the module loads. It waits for the server of their pages first,
 * because each `client_url` begins with the address that the server returns, so importing modules
 * wait too.
 */
import { serveSite } from './site.ts';

export interface Applet {
  id: string;
  name: string;
  display_name?: string;
  client_url: string;
  [permission: `enable_${string}`]: boolean;
}

/**
 * The rule for starting applets compares names with this constant, so the entry below uses it as
 * well.
 */
export const WHITEBOARD = 'Whiteboard';

/** Everything that an applet can be allowed to do in clients. */
const PERMISSIONS =
  'client_can_leave_room client_captions client_events client_ip_discovery client_room_access_mode client_signage_lock ' +
  'client_storage client_token client_user_name client_view_mode cloud_exports downloads downloads_images ' +
  'get_room_student_lock microphone open_in_browser platform_info play_content_control screen_share_control ' +
  'screen_share_intercept screenshot student_control user_roles_listing';

/**
 * Turns 'a b' into { enable_a: true, enable_b: true }. A permission that isn't named is absent,
 * not false.
 */
const allow = (names: string) => Object.fromEntries(names.split(' ').map((name) => [`enable_${name}`, true]));

const site = await serveSite();

export const APPLETS: Applet[] = [
  {
    id: '1',
    name: 'test-applet',
    display_name: 'Test Applet',
    client_url: `${site}/test.html`,
    ...allow(PERMISSIONS),
  },
  { id: '2', name: 'Live Captions', client_url: `${site}/captions.html`, ...allow('client_captions') },
  {
    id: '3',
    name: WHITEBOARD,
    client_url: `${site}/whiteboard.html`,
    ...allow('client_storage cloud_exports downloads_images'),
  },
];
