/*
 * Plays the part of the outside services and of box setup. Whether a service is connected is real
 * state, kept as names in the `links` of the account: the link and unlink calls change the set,
 * and the info calls read it. Drive files, notebooks and profiles are fixed samples. Guests have
 * no account, so calls that need one refuse them with 403.
 */
import { Refusal } from '../reply.ts';
import type { Call, Routes } from './route.ts';

/**
 * Comes first in each profile, so the fields of a caller are added to it and would win over its
 * own.
 */
const PROFILE = { id: '1', name: 'Classrooms' };

function account({ party }: Call) {
  if (party?.kind !== 'user') throw new Refusal(403, { error: 'Guests have no account.' });
  return party.account;
}

/** Whether a user has connected the service, and as whom. */
function info(call: Call, service: string) {
  // `account` throws for guests, so nothing below runs without a user. The email appears only
  // while the service is linked.
  const { links, user } = account(call);
  const has_scopes = links.has(service);
  return { email: has_scopes ? user.email : null, has_scopes, has_signage: false };
}

/** Profiles are for those who set boxes up. */
function profiles({ party }: Call, profile: object) {
  // Users need one of two rights, guests their own flag. Without a party the result is
  // `undefined`, which is refused as well.
  const maySetUp =
    party?.kind === 'user'
      ? party.account.user.is_admin || party.account.user.is_technician
      : party?.guest.is_box_setup_user;
  if (!maySetUp) throw new Refusal(403, { error: 'You may not set boxes up.' });
  return { profiles: [{ ...PROFILE, ...profile }] };
}

/** Other services that people use with this one, and the setting up of boxes. */
export const integrationRoutes: Routes = {
  'GET users/google/integration/info': (call) => ({ ...info(call, 'google'), has_video_playlist_items: false }),
  'POST users/google/integration/link': (call) => void account(call).links.add('google'),
  'POST users/google/integration/unlink': (call) => void account(call).links.delete('google'),
  'GET users/google/integration/drive_items': ({ base, query }) => {
    // The index ties a name to its page: `Timetable` is 0, so it gets id `1` and
    // `/messages/1.html`.
    const files = ['Timetable', 'Parents’ evening'].map((name, index) => ({
      id: String(index + 1),
      name,
      type: 'file',
      mime: 'text/html',
      url: `${base}/messages/${index + 1}.html`,
    }));
    // Without a search the text is empty, and each name includes that, so both files are returned.
    // `EVEN` finds only the second, as both sides are in lower case.
    const wanted = (query.get('search') ?? '').toLowerCase();
    const matches = files.filter(({ name }) => name.toLowerCase().includes(wanted));
    return { access_token: 'development', files: matches, next_page_token: null };
  },
  'GET users/microsoft/integration/info': (call) => info(call, call.query.get('service') ?? ''),
  'POST users/microsoft/integration/link': (call) => void account(call).links.add(call.body.service),
  'POST users/microsoft/integration/unlink': (call) => {
    // One call ends both services, while linking adds just the one that the body names.
    for (const service of ['onedrive', 'onenote']) account(call).links.delete(service);
  },
  'GET users/microsoft/integration/onenote_notebooks': () => ({
    notebooks: { 1: { name: 'Science', sections: { 1: { name: 'Chemistry', pages: { 1: { name: 'Acids' } } } } } },
  }),
  'GET box_setup/profiles': (call) =>
    profiles(call, {
      profile_type: 'box_setup',
      locate_mode: false,
      available_mac_addresses: [],
      webconsole_passwords: [],
      overrides: [],
      proxy_settings: { auth: false },
      enable_manual_iface_selection: false,
    }),
  'GET display_activation/profiles': (call) =>
    profiles(call, { profile_type: 'display_activation', room_configuration: null }),
  'GET boxes/activation_status': () => ({ status: 'activated' }),
  'POST boxes/setup_audit': () => undefined,
  'POST boxes/activation_audit': ({ body }) => ({ mac_address: body.mac_address ?? '02:00:00:00:00:01' }),
};
