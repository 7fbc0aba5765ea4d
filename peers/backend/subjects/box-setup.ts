/*
 * Hands out the profiles for setting up new boxes, and records what was set up. Both requests pass
 * `checkMaySetUp` first, which the activation of displays uses as well. Profiles are stored with
 * relative firmware paths, and `seenFrom` completes them for each answer. The firmware itself is
 * served outside of the API, without a sign-in.
 */
import { found, Refusal, Reply } from '../reply.ts';
import type { Party } from '../state.ts';
import type { Call, Subject } from '../subject.ts';

/** The settings for new boxes. Clients read only some of them; the others are for the box. */
interface BoxProfile {
  id: string;
  organisation_id: string;
  name: string;
  profile_type: string;
  locate_mode: string;
  available_mac_addresses: string[];
  webconsole_passwords: Record<string, string>;
  firmware?: Record<string, { url: string; version: string }>;
  overrides: { gt?: string; lt?: string; settings: object }[];
  display_settings?: object;
  network_settings?: { iface: string; [setting: string]: unknown };
  proxy_settings: { auth: string; [setting: string]: unknown };
  time_settings?: object;
  enable_manual_iface_selection: boolean;
}

interface BoxAudit {
  id: string;
  organisation_id: string;
  box_setup_profile_id: string;
  location: { identifier: string; mode: string; room_group_id: string | null; room_type: string };
  mac_addresses: string[];
  notes: Record<string, string>;
  wifi_mac_addresses: Record<string, string>;
}

declare module '../state.ts' {
  interface Data {
    box_setup_profiles: BoxProfile[];
    box_setup_audits: BoxAudit[];
  }
}

/** Refuses users who may not set up boxes: the profiles hold the passwords of new boxes. */
export function checkMaySetUp(party: Party | undefined) {
  // Users need one of two rights, guests a mark of their own. A missing party falls into the guest
  // branch, where `?.` makes it undefined, so it is refused as well.
  const maySetUp =
    party?.kind === 'user'
      ? party.account.user.is_admin || party.account.user.is_technician
      : party?.guest.is_box_setup_user;
  if (!maySetUp) throw new Refusal(403, { error: 'You may not set boxes up.' });
}

/** The MAC addresses of the new boxes that can be set up. */
const NEW_BOXES = ['02:00:00:a1:c4:e2', '02:00:00:b7:7f:05', '02:00:00:c0:39:8d'];

/**
 * Used both in the profile and in the file that is served, so that the two agree.
 */
const FIRMWARE_VERSION = '3.8.0';

/**
 * `differences` come last and replace whole fields, without merging them: "New halls" ends up with
 * `iface` alone, without the `ssid` and `psk` of the default.
 */
const profile = (id: string, name: string, locate_mode: string, differences: Partial<BoxProfile> = {}): BoxProfile => ({
  id,
  organisation_id: '1',
  name,
  profile_type: 'box_setup',
  locate_mode,
  available_mac_addresses: NEW_BOXES,
  webconsole_passwords: {},
  overrides: [],
  display_settings: { resolution: '1080p', idle_screen: 'clock' },
  network_settings: { iface: 'wlan', ssid: 'School', psk: 'school-wifi-key' },
  proxy_settings: { auth: 'none' },
  time_settings: { timeserver1: 'time.harbourview.example' },
  enable_manual_iface_selection: false,
  ...differences,
});

/** Completes the addresses of the firmware files, which are on this backend. */
const seenFrom = (base: string, { firmware, ...rest }: BoxProfile) => ({
  ...rest,
  ...(firmware && {
    firmware: Object.fromEntries(
      Object.entries(firmware).map(([type, { url, version }]) => [type, { url: new URL(url, base).href, version }]),
    ),
  }),
});

function receive({ body, organisation = '', party, state }: Call) {
  // Stands before the other checks, so that people without the right learn nothing about profiles.
  checkMaySetUp(party);
  const { box_setup_profile_id, location, mac_addresses, notes, wifi_mac_addresses } = body;
  found(state.data.box_setup_profiles.find(({ id }) => id === box_setup_profile_id));
  // An empty list of addresses is refused just like a missing one, so each audit names at least
  // one box.
  if (!location?.mode || !mac_addresses?.length) throw new Refusal(422, { errors: ['Something is missing.'] });
  // Picks the known fields by name, so that anything else in the body is not stored.
  const record = { box_setup_profile_id, location, mac_addresses, notes, wifi_mac_addresses };
  state.data.box_setup_audits.push({ id: state.nextId(), organisation_id: organisation, ...record });
}

export default {
  seed: () => ({
    box_setup_audits: [],
    box_setup_profiles: [
      profile('1', 'Classrooms', 'fixed', {
        firmware: { standard: { url: '/firmware/standard', version: FIRMWARE_VERSION } },
      }),
      profile('2', 'New classrooms', 'free_form_locations'),
      profile('3', 'New halls', 'free_form_no_locations', { network_settings: { iface: 'eth' } }),
      profile('4', 'Store room', 'none'),
    ],
  }),
  routes: {
    'GET box_setup/profiles': ({ base, organisation, party, state }) => {
      checkMaySetUp(party);
      // Only the profiles of the sender's own organisation. The seeds all belong to organisation
      // 1, so users elsewhere get an empty list.
      const own = state.data.box_setup_profiles.filter((one) => one.organisation_id === organisation);
      // The path /firmware/standard starts with a slash, so it replaces any path in `base` and
      // keeps only its host and port. `seenFrom` returns copies, so the stored paths stay relative
      // and fit whatever address the next request uses.
      return { profiles: own.map((one) => seenFrom(base, one)) };
    },
    'POST boxes/setup_audit': receive,
  },
  rootRoutes: {
    'GET firmware/:type': ({ params }) =>
      new Reply(`firmware ${params.type} ${FIRMWARE_VERSION}`, 'application/octet-stream'),
  },
} satisfies Subject;
