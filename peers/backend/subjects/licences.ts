import type { Call, Subject } from '../subject.ts';

function accept({ party }: Call) {
  const now = new Date().toISOString();
  if (party?.kind === 'user') party.account.user.eula = now;
  if (party?.kind === 'guest') party.guest.eula = now;
}

export default {
  routes: {
    'POST users/accept_eula': accept,
    'POST guests/accept_eula': accept,
  },
} satisfies Subject;
