/*
 * Shows the licence and records when a user or guest accepts it. Accepting again replaces the
 * earlier time; other callers change nothing.
 */
import { page } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';

function accept({ party }: Call) {
  const now = new Date().toISOString();
  if (party?.kind === 'user') party.account.user.eula = now;
  if (party?.kind === 'guest') party.guest.eula = now;
}

export default {
  rootRoutes: {
    'GET eula': () => page('End User License Agreement', '<p>Use Duru kindly.</p>'),
  },
  routes: {
    'POST users/accept_eula': accept,
    'POST guests/accept_eula': accept,
  },
} satisfies Subject;
