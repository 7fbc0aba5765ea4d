import { createHash, randomUUID } from 'node:crypto';
import { Refusal, Reply } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';
import { page } from './single-sign-on/page.ts';

type Provider = 'google' | 'microsoft';

/** A user's account at a provider. `scopes` says what the user lets Duru do there. */
export interface LinkedAccount {
  email: string;
  scopes: string[];
  /** How often the provider has changed the token. The tokens before the last one open nothing any longer. */
  renewals?: number;
}

declare module '../state.ts' {
  interface Data {
    /** The accounts that users can link with a code from a provider's page. Each code works once. */
    consents: (LinkedAccount & { code: string; provider: Provider })[];
  }
}

/** The scopes that are meant when a request names none. */
const ALL = { google: ['drive', 'drive_readonly'], microsoft: [] };

const scopesOf = ({ query }: Call, provider: Provider) => {
  const wanted = [...query.getAll('scopes[]'), ...query.getAll('service')];
  return wanted.length > 0 ? wanted : ALL[provider];
};

function linksOf({ party }: Call) {
  if (party?.kind !== 'user') throw new Refusal(403, { error: 'Guests have no account.' });
  return party.account.links;
}

/** The provider's page, on which the user chooses an account and what Duru may do with it. */
function consentPage(call: Call, provider: Provider) {
  const { query, state } = call;
  const email = query.get('user_email') ?? '';
  const headers = { 'x-user-email': email, 'x-user-token': query.get('user_token') ?? '' };
  if (!state.partyOf(headers)) return new Reply('You need to sign in again.', 'text/plain', 401);
  const agree = (label: string, account: LinkedAccount) => {
    const code = randomUUID();
    state.data.consents.push({ ...account, code, provider });
    return { label, data: { code } };
  };
  const scopes = scopesOf(call, provider);
  return page({
    title: `Connect ${provider}`,
    message: `${provider}-link`,
    choices: [
      agree(email, { email, scopes }),
      agree(`${email}, but not its files`, { email, scopes: [] }),
      agree(`private.${email}`, { email: `private.${email}`, scopes }),
      agree(`new.${email}`, { email: `new.${email}`, scopes }),
      { label: 'Not now', data: {} },
    ],
  });
}

function link(call: Call, provider: Provider) {
  const { body, state } = call;
  const index = state.data.consents.findIndex((one) => one.code === body.code && one.provider === provider);
  const [consent] = index < 0 ? [] : state.data.consents.splice(index, 1);
  if (!consent) throw new Refusal(422, { error: 'The provider doesn’t know this code.' });
  const links = linksOf(call);
  const before = links.get(provider);
  const kept = before?.email === consent.email ? before.scopes : [];
  links.set(provider, { email: consent.email, scopes: [...new Set([...kept, ...consent.scopes])] });
}

function info(call: Call, provider: Provider) {
  const account = linksOf(call).get(provider);
  const has_scopes = scopesOf(call, provider).every((scope) => account?.scopes.includes(scope));
  // `has_signage` says that media would be lost if the user unlinked the account. Pretend that this is true only for
  // the user's school account.
  const has_signage = account?.email === call.headers['x-user-email'];
  return { email: account?.email ?? null, has_scopes, has_signage };
}

/** Whether the user's playlists contain films from the drive. */
const usesDrive = ({ headers, state }: Call) =>
  state.data.video_playlists
    .filter(({ owner }) => owner === headers['x-user-email'])
    .some((playlist) => playlist.video_playlist_items.some((item) => item.video_sub_type === 'google_drive'));

/** Finds the user's linked account, and refuses when the user hasn't allowed this scope. */
export function accountFor(call: Call, provider: Provider, scope: string) {
  const account = linksOf(call).get(provider);
  if (!account?.scopes.includes(scope)) throw new Refusal(403, { error: 'The account isn’t linked.' });
  return account;
}

/** The token with which clients open the files of the account. */
export const tokenOf = ({ email, renewals = 0 }: LinkedAccount) =>
  createHash('sha256').update(`files of ${email}, ${renewals}`).digest('hex');

/** Links the accounts that users have at other providers. */
export default {
  seed: () => ({ consents: [] }),
  openRoutes: {
    'GET users/google/integration': (call) => consentPage(call, 'google'),
    'GET users/microsoft/integration': (call) => consentPage(call, 'microsoft'),
  },
  routes: {
    'GET users/google/integration/info': (call) => ({
      ...info(call, 'google'),
      has_video_playlist_items: usesDrive(call),
    }),
    'GET users/microsoft/integration/info': (call) => info(call, 'microsoft'),
    'POST users/google/integration/link': (call) => link(call, 'google'),
    'POST users/microsoft/integration/link': (call) => link(call, 'microsoft'),
    'POST users/google/integration/unlink': (call) => void linksOf(call).delete('google'),
    'POST users/microsoft/integration/unlink': (call) => void linksOf(call).delete('microsoft'),
  },
} satisfies Subject;
