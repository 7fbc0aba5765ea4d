/*
 * Lets guests sign in with a code instead of an account. Signing in takes the code alone and hands
 * out the guest's token; later checks need the code and token together. Invitations add guests to
 * the same list that both lookups search, and expiry is worked out at each lookup, so expired
 * guests stay in the list.
 */
import { randomUUID } from 'node:crypto';
import { Refusal } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';

export interface Guest {
  id: string;
  code: string;
  authentication_token: string;
  organisation_id: string;
  /** Null when the code opens all rooms. */
  room_id: string | null;
  is_presenter: boolean;
  is_box_setup_user: boolean;
  eula: string | null;
  connect_to_sync_client_service: boolean;
  /** Null when the code never expires. */
  expires_at: string | null;
}

declare module '../state.ts' {
  interface Data {
    guests: Guest[];
  }
}

/**
 * The differences are spread last, so they replace the defaults: ROOM12 differs from GUEST1 only
 * in its id, code, token and room.
 */
const guest = (id: string, code: string, differences: Partial<Guest> = {}): Guest => ({
  id,
  code,
  authentication_token: randomUUID(),
  organisation_id: '1',
  room_id: null,
  is_presenter: false,
  is_box_setup_user: false,
  eula: '2026-01-05T08:00:00Z',
  connect_to_sync_client_service: false,
  expires_at: null,
  ...differences,
});

/**
 * A code is already expired at the exact moment of `expires_at`.
 */
export const isExpired = ({ expires_at }: Guest) => expires_at !== null && Date.parse(expires_at) <= Date.now();

/** A code for tests: the backend always answers that there were too many tries. */
const THROTTLED = 'TRIES1';

function signIn({ state, query }: Call) {
  // Stored codes are in upper case, so guests may type theirs in lower case.
  const wanted = query.get('code')?.toUpperCase();
  if (wanted === THROTTLED) throw new Refusal(429, { error: 'Too many tries.' });
  const found = state.data.guests.find(({ code }) => code === wanted);
  if (!found) throw new Refusal(404, { error: 'Unknown code.' });
  if (isExpired(found)) throw new Refusal(401, { error: 'This code has expired.' });
  return { guest: found };
}

function verify({ state, query }: Call) {
  const [code, token] = [query.get('guest_code'), query.get('guest_token')];
  const found = state.data.guests.find((one) => one.code === code && one.authentication_token === token);
  // Unlike signing in, this gives one answer for unknown, mismatched and expired guests.
  if (!found || isExpired(found)) throw new Refusal(401, { error: 'This code has expired.' });
  return { guest: found };
}

/** Creates a code with which a teacher invites a guest. */
function invite({ state, body }: Call) {
  // The slice drops the leading `0.` and keeps up to six letters and digits.
  const code = Math.random().toString(36).slice(2, 8).toUpperCase();
  const { duration, organisation_id, room_id = null } = body;
  // The duration is in minutes: 90 becomes 5,400,000 milliseconds from now.
  const expires_at = new Date(Date.now() + Number(duration) * 60_000).toISOString();
  state.data.guests.push(guest(state.nextId(), code, { expires_at, organisation_id, room_id }));
  return { guest: { code } };
}

export default {
  seed: () => ({
    guests: [
      guest('200', 'GUEST1'),
      guest('201', 'ROOM12', { room_id: '1' }),
      guest('202', 'SETUP1', { is_box_setup_user: true }),
      guest('203', 'ENDED1', { expires_at: '2026-01-05T08:00:00Z' }),
    ],
  }),
  openRoutes: {
    'GET guests/sign_in': signIn,
    'GET guests/verify': verify,
  },
  routes: {
    'POST guests': invite,
  },
} satisfies Subject;
