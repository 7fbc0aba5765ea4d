import {
  and2P,
  composeP,
  defaultP,
  numberP,
  objectP,
  orP,
  recordP,
  stringP,
  unknownP,
  validate,
} from '../../lib/validation/index.ts';
import { accept, type Validator } from '../../lib/validation/validator.ts';
import type { GuestData, Identity, OrganisationData, UserData } from '../session/data.ts';

/*
 * The replies that the whole client relies on. Here the fields are checked without which nothing works. All others are
 * kept as they came, because boxes and other screens read them.
 */

const idP = orP(stringP, numberP);
/** Some backends send ids as numbers. The client compares them as texts. */
const idTextP = composeP(idP, (id) => accept(String(id)));
const anyRecordP = recordP(unknownP);

/** The whole record, with the checked fields in it. */
function withFieldsP<Fields extends Record<string, Validator<unknown>>>(fields: Fields) {
  const fieldsP = objectP(fields);
  return (input: unknown) => {
    const checked = fieldsP(input);
    return checked.success ? accept({ ...(input as object), ...checked.value }) : checked;
  };
}

const userP = withFieldsP({ id: idTextP, email: stringP, auth_token: stringP });
const guestP = withFieldsP({ id: idTextP, code: stringP, authentication_token: stringP });
const organisationP = withFieldsP({ id: idTextP });
/** The token opens the sync link, which not every backend has. */
const clientP = objectP({ client: objectP({ id: idTextP, auth_token: defaultP(undefined, stringP) }) });
/** It stays exactly as it came: a box may check the backend's signature over it. */
const identityP = and2P(objectP({ organisation_id: idP, expires_at: stringP }), anyRecordP);

export const userReply = (reply: unknown) => validate(reply, objectP({ user: userP })) as unknown as { user: UserData };
export const guestReply = (reply: unknown) =>
  validate(reply, objectP({ guest: guestP })) as unknown as { guest: GuestData };
export const organisationReply = (reply: unknown) =>
  validate(reply, objectP({ organisation: organisationP })) as unknown as { organisation: OrganisationData };
export const identityReply = (reply: unknown) => validate(reply, identityP) as unknown as Identity;
export const clientReply = (reply: unknown) => validate(reply, clientP).client;
