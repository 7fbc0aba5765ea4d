/*
 * Keeps the accounts and answers sign-in, sign-up and requests about the signed-in user. `signIn`
 * hands out the stored `user` with its `auth_token`, and the client proves itself with e-mail and
 * token from then on. `signUp` adds an account that `signIn` refuses as long as `confirmed` is
 * false. Handlers change the records in `state.data` directly, so later requests see the result at
 * once.
 */
import { randomUUID } from 'node:crypto';
import { Refusal, found } from '../../reply.ts';
import type { Call, Subject } from '../../subject.ts';
import type { LinkedAccount } from '../linked-accounts.ts';
import { sendMail } from '../mails.ts';
import { accountByProvider } from '../single-sign-on/index.ts';
import { accounts } from './seeds.ts';

export interface User {
  id: string;
  email: string;
  name: string;
  auth_token: string;
  eula: string | null;
  is_presenter: boolean;
  default_room_id: string | null;
  client_pwa_version: string | null;
  locale_preference?: string;
  /**
   * Rights such as `is_admin` are read through this signature as `unknown`, so a misspelt right
   * still compiles and is simply undefined.
   */
  [right: string]: unknown;
}

/** What the backend knows about a user. The client gets the part `user` when it signs in. */
export interface Account {
  user: User;
  password: string;
  organisation_id: string;
  confirmed: boolean;
  /** The ids of the user's favourite rooms. */
  favourites: Set<string>;
  /** The accounts at other providers that this user has connected, by provider. */
  links: Map<string, LinkedAccount>;
}

declare module '../../state.ts' {
  interface Data {
    accounts: Account[];
  }
}

/** Never translate this text: the client recognises by it that the user hasn't confirmed the e-mail address. */
const UNCONFIRMED = { error: 'You have to confirm your email address before continuing.' };

function signIn(call: Call) {
  const { state, body } = call;
  const { email, ad_username, password, organisation_id, code, clever_partial_id } = body.user ?? {};
  // Sign-in through a provider carries no password, so it must branch off before the lookup below.
  if (code || clever_partial_id) return accountByProvider(call);
  const name = String(ad_username || email || '').toLowerCase();
  const account = state.data.accounts.find(
    (candidate) =>
      candidate.organisation_id === String(organisation_id) &&
      (candidate.user.email === name || candidate.user.email.split('@')[0] === name),
  );
  // An unknown name and a wrong password get the same answer.
  if (!account || account.password !== password) throw new Refusal(401, { error: 'Invalid email or password.' });
  // Comes after the password check, so only someone who knows the password learns that the address
  // is unconfirmed.
  if (!account.confirmed) throw new Refusal(401, UNCONFIRMED);
  return { user: account.user };
}

/**
 * Takes e-mail and token from the query, not from the headers, and therefore does its own lookup
 * among the open routes.
 */
function me({ state, query }: Call) {
  const [email, token] = [query.get('user_email'), query.get('user_token')];
  const account = state.data.accounts.find(({ user }) => user.email === email && user.auth_token === token);
  if (!account) throw new Refusal(401, { error: 'You need to sign in.' });
  return { user: account.user };
}

function signUp(call: Call) {
  const { state, body } = call;
  const { name, email, password, password_confirmation, organisation_id } = body.user ?? {};
  const errors: Record<string, string[]> = {};
  if (!/.+@.+/.test(email ?? '')) errors.email = ['is invalid'];
  // Replaces the message from the line above, so the address has one error at most.
  if (state.data.accounts.some(({ user }) => user.email === email)) errors.email = ['has already been taken'];
  if (String(password ?? '').length < 8) errors.password = ['is too short (minimum is 8 characters)'];
  if (password !== password_confirmation) errors.password_confirmation = ["doesn't match Password"];
  // Thrown only after all the checks, so that the client can mark every wrong field at once.
  // Nothing has been stored up to here.
  if (Object.keys(errors).length > 0) throw new Refusal(422, { errors });

  // The first account serves as a template for the many fields of a user. Its values are spread
  // first, so the ones listed after it win; a field that must not be inherited has to be named
  // there.
  const [model] = state.data.accounts;
  const user = {
    ...found(model).user,
    id: state.nextId(),
    name,
    email,
    auth_token: randomUUID(),
    eula: null,
    is_admin: false,
  };
  const account: Account = {
    user,
    password,
    organisation_id,
    confirmed: false,
    favourites: new Set(),
    links: new Map(),
  };
  state.data.accounts.push(account);
  // The account is already in the list when the mail is sent. The answer below leaves out
  // `auth_token`, so the new user has to sign in to get one.
  sendMail(call, 'confirmation', account);
  return { user: { id: user.id, name, email, organisation_id } };
}

const identity = ({ state, party, query }: Call) => {
  const publicKey = query.get('client_public_key');
  if (!publicKey?.includes('BEGIN PUBLIC KEY')) throw new Refusal(422, { error: 'client_public_key is missing' });
  return state.identityFor(found(party), publicKey);
};

export default {
  seed: () => ({ accounts: accounts() }),
  openRoutes: {
    'POST users/sign_in': signIn,
    'GET users/me': me,
    'POST users': signUp,
    'GET url_blocklist': () => ({ blocklist: [] }),
  },
  routes: {
    'GET users/identity': identity,
    'GET guests/identity': identity,
    'PATCH users': ({ party, body }) => {
      // Changes the stored account itself, so the next sign-in returns the new language. For a
      // guest nothing happens.
      if (party?.kind === 'user') party.account.user.locale_preference = body.user?.locale_preference;
    },
    'POST users/delete_account': ({ state, party }) => {
      // Without the account, `partyOf` no longer finds a user for these headers, so later requests
      // with them count as not signed in.
      state.data.accounts = state.data.accounts.filter(({ user }) => user.id !== party?.id);
    },
    'POST pairing_codes/create': () => ({ code: String(Math.floor(100_000 + Math.random() * 900_000)) }),
  },
} satisfies Subject;
