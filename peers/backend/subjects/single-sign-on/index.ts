/*
 * Plays the identity providers: a login page offers the accounts of one school, and a click hands
 * the client a code that it later trades for a user. The codes live in `signOns`, where drawing a
 * page adds one for each button and `accountByProvider` takes out the one it is given. Clever
 * needs two rounds: its first code earns a district and a second code, with which the client comes
 * back.
 */
import { randomUUID } from 'node:crypto';
import { found, Refusal } from '../../reply.ts';
import type { Call, Subject } from '../../subject.ts';
import type { Account } from '../accounts/index.ts';
import { account } from '../accounts/seeds.ts';
import { page } from './page.ts';

declare module '../../state.ts' {
  interface Data {
    /** The sign-ins that identity providers have confirmed. Each code works once. */
    signOns: { code: string; email: string; auth_type: string }[];
  }
}

/** The district of all schools that sign in through Clever. */
const DISTRICT = 'district-1';

const ACCOUNTS = [
  account(['Aldo Finch', 'aldo@ashdown.example', '4', { is_presenter: true }]),
  account(['Bea Marsh', 'bea@birchwood.example', '5', { is_presenter: true }]),
  account(['Carl Odum', 'carl@brightwater.example', '6', { is_presenter: true }]),
  // Dora works at two schools of her district.
  account(['Dora Pell', 'dora@cedarhill.example', '7', { is_presenter: true }]),
  account(['Dora Pell', 'dora@cedarvale.example', '8', { is_presenter: true }]),
  account(['Edda Roy', 'edda@dovecote.example', '9', { is_presenter: true }]),
];

/**
 * Runs while the page is drawn, before anybody clicks, so the codes of the buttons that stay
 * unused remain in the list.
 */
const vouchFor = ({ state }: Call, email: string, auth_type: string) => {
  const code = randomUUID();
  state.data.signOns.push({ code, email, auth_type });
  return { auth_type, code };
};

/** The provider's page, with a button for each user of the school. A click signs this user in. */
const login = (call: Call, type: string) => {
  const { params, query, state } = call;
  const school = found(state.data.organisations.find(({ id }) => id === params.id));
  const choices = state.data.accounts
    .filter(({ organisation_id }) => organisation_id === school.id)
    .map(({ user }) => ({ label: user.name, data: vouchFor(call, user.email, type) }));
  const isExternal = query.get('source') === 'client_external';
  return page({ title: `Log in to ${school.name}`, message: `${type}-login`, choices, isExternal });
};

/** Finds the account that an identity provider has confirmed, for `users/sign_in`. */
export function accountByProvider({ state, body }: Call) {
  const { code, clever_partial_id, organisation_id } = body.user;
  const index = state.data.signOns.findIndex((one) => one.code === (code ?? clever_partial_id));
  // The check for a negative index matters: `splice(-1, 1)` would remove the last sign-in, which
  // belongs to somebody else.
  const [signOn] = index < 0 ? [] : state.data.signOns.splice(index, 1);
  if (!signOn) throw new Refusal(401, { error: 'Your school’s provider doesn’t know you.', session_params: null });

  const vouched = found(state.data.accounts.find(({ user }) => user.email === signOn.email));
  // The second code keeps the type "clever", so only the missing `code` field tells the second
  // round from the first. A request with `clever_partial_id` alone passes on to the user below.
  if (signOn.auth_type === 'clever' && code) {
    const partial = { ...signOn, code: randomUUID() };
    state.data.signOns.push(partial);
    return { search_clever_district_id: DISTRICT, clever_partial_id: partial.code };
  }
  // A link from the school's portal names no school.
  const school = String(organisation_id ?? vouched.organisation_id);
  // Compares names, because a person has another e-mail address at each school. If Dora was
  // vouched for at school 7 and the request names school 8, this finds her account at school 8.
  const isSame = (one: Account) => one.user.name === vouched.user.name && one.organisation_id === school;
  const { user } = found(state.data.accounts.find(isSame));
  return signOn.auth_type === 'saml'
    ? { user: { ...user, session_params: { session_index: randomUUID() } } }
    : { user };
}

const loginOf = (type: string) => (call: Call) => login(call, type);

export default {
  // Copies the accounts, so that changes to the state don't reach `ACCOUNTS` and the next seed
  // starts afresh.
  seed: () => ({ accounts: ACCOUNTS.map((one) => structuredClone(one)), signOns: [] }),
  openRoutes: {
    'GET users/classlink/:id': loginOf('classlink'),
    'GET users/clever/:id': loginOf('clever'),
    'GET users/google/:id': loginOf('google'),
    'GET users/mylogin/:id': loginOf('mylogin'),
    'GET users/saml/:id': loginOf('saml'),
    'GET users/saml_logout/:id': () =>
      page({ title: 'You are logged out', message: 'saml-logout', answer: { success: true } }),
  },
} satisfies Subject;
