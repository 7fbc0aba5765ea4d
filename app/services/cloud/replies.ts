import { and2P, objectP, recordP, stringP, unknownP, validate } from '../../lib/validation/index.ts';
import type { GuestData, Identity, OrganisationData, UserData } from '../session/data.ts';

/**
 * The replies that the whole client then relies on. What they must have is checked; all the rest is kept as it came,
 * because boxes and other screens read more of it.
 */
const keep = recordP(unknownP);
const userP = and2P(objectP({ id: stringP, email: stringP, auth_token: stringP }), keep);
const guestP = and2P(objectP({ id: stringP, code: stringP, authentication_token: stringP }), keep);
const organisationP = and2P(objectP({ id: stringP }), keep);
const identityP = and2P(objectP({ organisation_id: stringP, expires_at: stringP, re_authenticate_at: stringP }), keep);
const clientP = objectP({ client: objectP({ id: stringP, auth_token: stringP }) });

export const userReply = (reply: unknown) => validate(reply, objectP({ user: userP })) as unknown as { user: UserData };
export const guestReply = (reply: unknown) =>
  validate(reply, objectP({ guest: guestP })) as unknown as { guest: GuestData };
export const organisationReply = (reply: unknown) =>
  validate(reply, objectP({ organisation: organisationP })) as unknown as { organisation: OrganisationData };
export const identityReply = (reply: unknown) => validate(reply, identityP) as unknown as Identity;
export const clientReply = (reply: unknown) => validate(reply, clientP).client;
