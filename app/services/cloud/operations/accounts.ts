import Logger from '../../../lib/logger/index.ts';
import type CloudClient from '../client.ts';
import type { ApiRequest, Data } from '../request.ts';

type Errors = { errors: Record<string, string[]> };

const locale = ({ intl }: CloudClient) => intl.primaryLocale;
const organisationId = ({ session }: CloudClient) => session.read('organisation')?.id;

export const accounts = {
  signInUser: (cloud: CloudClient, user: Data): ApiRequest => ({
    method: 'POST',
    path: 'users/sign_in',
    kind: 'json',
    data: { locale: locale(cloud), user },
    redact: true,
    ownCredentials: true,
    timeout: 30_000,
  }),
  verifyUser: ({ currentUser }: CloudClient, email: string, token: string): ApiRequest => ({
    method: 'GET',
    path: 'users/me',
    kind: 'query',
    data: { user_email: email, user_token: token },
    redact: true,
    ownCredentials: token !== currentUser.user?.auth_token,
    timeout: 5000,
  }),
  signInGuest: (cloud: CloudClient, code: string): ApiRequest => ({
    method: 'GET',
    path: 'guests/sign_in',
    kind: 'query',
    data: {
      allow_student_guests: true,
      code,
      hardware_id: Logger.getContext().hardwareId ?? '',
      locale: locale(cloud),
    },
    redact: true,
    ownCredentials: true,
  }),
  verifyGuest: (cloud: CloudClient, code: string, token: string): ApiRequest => ({
    method: 'GET',
    path: 'guests/verify',
    kind: 'query',
    data: { guest_code: code, guest_token: token, locale: locale(cloud) },
    redact: true,
    ownCredentials: true,
    timeout: 5000,
  }),
  exchangeAutoSignInToken: (
    _cloud: CloudClient,
    token: string,
  ): ApiRequest<{ email: string; auth_token: string; organisation_id: string }> => ({
    method: 'POST',
    path: 'users/exchange_auto_sign_in_token',
    kind: 'query',
    data: { token },
    redact: true,
    ownCredentials: true,
  }),
  acceptEula: (cloud: CloudClient): ApiRequest => ({
    method: 'POST',
    path: `${cloud.userController}/accept_eula`,
    kind: 'json',
    data: {},
    timeout: 8000,
  }),
  changeUserLocale: (_cloud: CloudClient, locale_preference: string): ApiRequest => ({
    method: 'PATCH',
    path: 'users',
    kind: 'json',
    data: { user: { locale_preference } },
  }),
  forgotPassword: (cloud: CloudClient, email: string): ApiRequest<Errors | undefined> => ({
    method: 'POST',
    path: 'users/password',
    kind: 'json',
    data: { locale: locale(cloud), user: { email, organisation_id: organisationId(cloud) } },
    timeout: 5000,
  }),
  resendConfirmationEmail: (cloud: CloudClient, email: string): ApiRequest<Errors | undefined> => ({
    method: 'POST',
    path: 'users/confirmation',
    kind: 'json',
    data: { locale: locale(cloud), user: { email } },
    timeout: 5000,
  }),
  deleteAccount: (): ApiRequest => ({ method: 'POST', path: 'users/delete_account' }),
  getIdentity: (cloud: CloudClient, publicKey: string): ApiRequest => ({
    method: 'GET',
    path: `${cloud.userController}/identity`,
    kind: 'query',
    data: { client_public_key: publicKey },
  }),
  inviteGuest: (cloud: CloudClient, room_id: string, duration: number): ApiRequest<{ guest: { code: string } }> => ({
    method: 'POST',
    path: 'guests',
    kind: 'json',
    data: { duration, organisation_id: organisationId(cloud), room_id },
    redact: true,
    timeout: 8000,
  }),
  createPairingCode: (): ApiRequest<{ code: string }> => ({
    method: 'POST',
    path: 'pairing_codes/create',
    redact: true,
  }),
  getNudge: (
    { platform }: CloudClient,
    showHidden: boolean,
  ): ApiRequest<{ id: string; text: string; title: string; url: string } | undefined> => ({
    method: 'GET',
    path: 'nudge',
    kind: 'query',
    data: { platform: platform.platform, see_hidden_nudges: showHidden },
  }),
  updateNudgeCompleted: (_cloud: CloudClient, nudge_id: string): ApiRequest => ({
    method: 'PATCH',
    path: 'users/nudge',
    kind: 'json',
    data: { nudge_id },
  }),
  getUrlBlocklist: (): ApiRequest<{ blocklist?: string[] | null }> => ({
    method: 'GET',
    path: 'url_blocklist',
    kind: 'query',
  }),
};
