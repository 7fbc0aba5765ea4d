import { Refusal } from '../reply.ts';
import type { Party } from '../state.ts';
import type { Subject } from '../subject.ts';

/** Profiles hold the passwords of new boxes: they are for those who set boxes up. */
export function checkMaySetUp(party: Party | undefined) {
  const maySetUp =
    party?.kind === 'user'
      ? party.account.user.is_admin || party.account.user.is_technician
      : party?.guest.is_box_setup_user;
  if (!maySetUp) throw new Refusal(403, { error: 'You may not set boxes up.' });
}

const PROFILE = {
  id: '1',
  name: 'Classrooms',
  profile_type: 'box_setup',
  locate_mode: false,
  available_mac_addresses: [],
  webconsole_passwords: [],
  overrides: [],
  proxy_settings: { auth: false },
  enable_manual_iface_selection: false,
};

export default {
  routes: {
    'GET box_setup/profiles': ({ party }) => {
      checkMaySetUp(party);
      return { profiles: [PROFILE] };
    },
    'POST boxes/setup_audit': () => undefined,
  },
} satisfies Subject;
