import type { Subject } from '../subject.ts';
import { checkMaySetUp } from './box-setup.ts';

const PROFILE = { id: '1', name: 'Classrooms', profile_type: 'display_activation', room_configuration: null };

/** New displays that are given a room. */
export default {
  routes: {
    'GET display_activation/profiles': ({ party }) => {
      checkMaySetUp(party);
      return { profiles: [PROFILE] };
    },
    'GET boxes/activation_status': () => ({ status: 'activated' }),
    'POST boxes/activation_audit': ({ body }) => ({ mac_address: body.mac_address ?? '02:00:00:00:00:01' }),
  },
} satisfies Subject;
