/*
 * Describes the requests with which users and guests sign in, are verified and manage their
 * accounts, and checks the replies. Each row is a function that takes the client and the caller's
 * arguments and returns a plain description; it sends nothing itself. The client's `doApiRequest`
 * adds the auth headers, sends the request and passes the answer through `reply`; without `reply`,
 * the answer is handed on unchecked. `redact` hides the request's data and the answer in the log,
 * and `ownCredentials` keeps a 401 from ending the current session.
 */
import Logger from '../../../lib/logger/index.ts';
import {
  and2P,
  anyRecordP,
  defaultP,
  ifMissingP,
  fieldsP,
  nullableP,
  numberOrTextP,
  objectP,
  stringP,
  textP,
  unknownP,
  yesP,
} from '../../../lib/validation/index.ts';
import { tolerantListP, recordWithP } from '../../../lib/validation/tolerant.ts';
import type CloudClient from '../client.ts';
import type { Data } from '../request.ts';
import type { Row } from './index.ts';

/** The backend's record of a user. A missing right counts as false. */
export const userP = recordWithP(
  { id: textP, email: stringP, auth_token: stringP },
  {
    name: stringP,
    /**
     * The backend sets this value when the user has accepted the licence. The client only checks whether there is a
     * value.
     */
    eula: unknownP,
    is_presenter: yesP,
    is_admin: yesP,
    is_emergency_authorised: yesP,
    is_announcer: yesP,
    is_technician: yesP,
    is_internal: yesP,
    classroom_stream_viewer: yesP,
    default_room_id: numberOrTextP,
    member_room_group_ids: tolerantListP(fieldsP({ id: numberOrTextP })),
    current_locations: tolerantListP(fieldsP({ id: numberOrTextP, client_id: numberOrTextP })),
    has_org_wide_membership: yesP,
    connect_to_sync_client_service: yesP,
    client_pwa_version: stringP,
    locale_preference: stringP,
    session_params: anyRecordP,
  },
);
const userReplyP = objectP({ user: userP });

/**
 * The guest's token is called `authentication_token` here, whereas a user's record calls it
 * `auth_token`.
 */
export const guestP = recordWithP(
  { id: textP, code: textP, authentication_token: stringP },
  {
    organisation_id: textP,
    name: stringP,
    room_id: numberOrTextP,
    eula: unknownP,
    is_presenter: yesP,
    is_box_setup_user: yesP,
    connect_to_sync_client_service: yesP,
  },
);
const guestReplyP = objectP({ guest: guestP });

/** The reply to a user who belongs to a district, and must first choose one of its schools. */
const districtP = fieldsP({
  search_clever_district_id: nullableP(textP),
  clever_partial_id: defaultP(null, textP),
});

/** An identity that the backend issues for this client's public key. Don't change it: boxes check its signature. */
export const identityP = and2P(objectP({ organisation_id: numberOrTextP, expires_at: stringP }), anyRecordP);

/**
 * Read anew for each request, so a change of language takes effect with the next one.
 */
const locale = ({ intl }: CloudClient) => intl.primaryLocale;
/**
 * Undefined as long as the session holds no organisation.
 */
const organisationId = ({ session }: CloudClient) => session.read('organisation')?.id;

/**
 * `satisfies` checks each row against `Row` but keeps its exact type, so the arguments and the
 * reply type of each request stay known.
 */
export const accounts = {
  // A wrong password may bring a 401, which must not sign out whoever is signed in already. The 30
  // seconds replace the client's default of 15.
  signInUser: (cloud, user: Data) => ({
    method: 'POST',
    path: 'users/sign_in',
    kind: 'json',
    data: { locale: locale(cloud), user },
    // The district reply is tried first. If it doesn't fit, the result of `userReplyP` counts, so
    // an unreadable reply is reported as a faulty user record.
    reply: (reply: unknown) => {
      const district = districtP(reply);
      return district.success ? district : userReplyP(reply);
    },
    redact: true,
    ownCredentials: true,
    timeout: 30_000,
  }),
  // Verifying the current user's own token leaves `ownCredentials` false, so a 401 can end the
  // session. Any other token, or no current user, makes it true, and the refusal then concerns
  // only the caller.
  verifyUser: ({ currentUser }, email: string, token: string) => ({
    method: 'GET',
    path: 'users/me',
    kind: 'query',
    data: { user_email: email, user_token: token },
    reply: userReplyP,
    redact: true,
    ownCredentials: token !== currentUser.user?.auth_token,
    timeout: 5000,
  }),
  // Because this is a GET request, the client sends it a second time when the first one is lost or
  // meets a server error. `signInUser` is a POST request and goes out once.
  signInGuest: (cloud, code: string) => ({
    method: 'GET',
    path: 'guests/sign_in',
    kind: 'query',
    data: {
      allow_student_guests: true,
      code,
      hardware_id: Logger.getContext().hardwareId ?? '',
      locale: locale(cloud),
    },
    reply: guestReplyP,
    redact: true,
    ownCredentials: true,
  }),
  // Here `ownCredentials` is true even for the current guest's token, unlike in `verifyUser`. A
  // 401 therefore leaves the session alone, and the caller must act on the rejection.
  verifyGuest: (cloud, code: string, token: string) => ({
    method: 'GET',
    path: 'guests/verify',
    kind: 'query',
    data: { guest_code: code, guest_token: token, locale: locale(cloud) },
    reply: guestReplyP,
    redact: true,
    ownCredentials: true,
    timeout: 5000,
  }),
  exchangeAutoSignInToken: (_cloud, token: string) => ({
    method: 'POST',
    path: 'users/exchange_auto_sign_in_token',
    kind: 'query',
    data: { token },
    reply: objectP({ email: stringP, auth_token: stringP, organisation_id: textP }),
    redact: true,
    ownCredentials: true,
  }),
  // The path depends on who is signed in when the request is made: `guests/accept_eula` or
  // `users/accept_eula`.
  acceptEula: (cloud) => ({
    method: 'POST',
    path: `${cloud.userController}/accept_eula`,
    kind: 'json',
    data: {},
    timeout: 8000,
  }),
  changeUserLocale: (_cloud, locale_preference: string) => ({
    method: 'PATCH',
    path: 'users',
    kind: 'json',
    data: { user: { locale_preference } },
  }),
  // Sends the organisation along with the address, which `resendConfirmationEmail` doesn't do.
  forgotPassword: (cloud, email: string) => ({
    method: 'POST',
    path: 'users/password',
    kind: 'json',
    data: { locale: locale(cloud), user: { email, organisation_id: organisationId(cloud) } },
    timeout: 5000,
  }),
  resendConfirmationEmail: (cloud, email: string) => ({
    method: 'POST',
    path: 'users/confirmation',
    kind: 'json',
    data: { locale: locale(cloud), user: { email } },
    timeout: 5000,
  }),
  // Names no account: only the auth headers say whose it is.
  deleteAccount: () => ({ method: 'POST', path: 'users/delete_account' }),
  getIdentity: (cloud, publicKey: string) => ({
    method: 'GET',
    path: `${cloud.userController}/identity`,
    kind: 'query',
    data: { client_public_key: publicKey },
    reply: identityP,
  }),
  // The reply is redacted because it holds a code with which a guest can sign in. If that code is
  // invalid, the error says only `data.guest.code is invalid.` and doesn't quote the reply.
  inviteGuest: (cloud, room_id: string, duration: number) => ({
    method: 'POST',
    path: 'guests',
    kind: 'json',
    data: { duration, organisation_id: organisationId(cloud), room_id },
    reply: objectP({ guest: objectP({ code: textP }) }),
    redact: true,
    timeout: 8000,
  }),
  createPairingCode: () => ({
    method: 'POST',
    path: 'pairing_codes/create',
    reply: objectP({ code: textP }),
    redact: true,
  }),
  /** Fetches a tip for the user. Resolves with null when the reply contains no valid tip. */
  getNudge: ({ platform }, showHidden: boolean) => ({
    method: 'GET',
    path: 'nudge',
    kind: 'query',
    data: { platform: platform.platform, see_hidden_nudges: showHidden },
    reply: defaultP(
      null,
      objectP({ id: textP, text: defaultP('', stringP), title: defaultP('', stringP), url: stringP }),
    ),
  }),
  updateNudgeCompleted: (_cloud, nudge_id: string) => ({
    method: 'PATCH',
    path: 'users/nudge',
    kind: 'json',
    data: { nudge_id },
  }),
  // A reply without `blocklist` counts as an empty list.
  getUrlBlocklist: () => ({
    method: 'GET',
    path: 'url_blocklist',
    kind: 'query',
    reply: objectP({ blocklist: ifMissingP([], tolerantListP(stringP)) }),
  }),
} satisfies Record<string, Row>;
