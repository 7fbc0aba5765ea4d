/*
 * Keeps mails in the state instead of delivering them, and handles the links inside them. Each
 * mail is paired with an errand that has the same token, and opening the link finds the errand and
 * does what its kind asks for.
 */
import { randomUUID } from 'node:crypto';
import { found, page, Refusal } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';
import type { Account } from './accounts/index.ts';

interface Mail {
  to: string;
  subject: string;
  link: string;
}

interface Errand {
  token: string;
  kind: 'confirmation' | 'password';
  account: Account;
}

declare module '../state.ts' {
  interface Data {
    mails: Mail[];
    /** For each link in a mail: what it does, and for which account. */
    errands: Errand[];
  }
}

const SUBJECTS = { confirmation: 'Confirm your email address', password: 'Choose a new password' };

/**
 * Also used by other subjects, through the export. The errand and the link must share the token,
 * or the link leads nowhere.
 */
export function sendMail({ state, base }: Call, kind: Errand['kind'], account: Account) {
  const token = randomUUID();
  state.data.errands.push({ token, kind, account });
  state.data.mails.push({ to: account.user.email, subject: SUBJECTS[kind], link: `${base}/mails/${token}` });
}

/**
 * Builds the handler for one kind of mail, so that both requests share the lookup of the account
 * by email address.
 */
const mailTo = (kind: Errand['kind']) => (call: Call) => {
  const { state, body } = call;
  const account = state.data.accounts.find(({ user }) => user.email === body.user?.email);
  if (!account) throw new Refusal(422, { errors: { email: ['not found'] } });
  sendMail(call, kind, account);
};

const errandOf = ({ state, params }: Call) => found(state.data.errands.find(({ token }) => token === params.token));

function open(call: Call) {
  const { kind, account } = errandOf(call);
  // Opening this link changes nothing yet. The form has no action, so the browser posts it to the
  // same address, where the password is changed.
  if (kind === 'password') {
    const form =
      '<form method="post"><input name="password" type="password" aria-label="Password"><button>Save</button>';
    return page(SUBJECTS[kind], form);
  }
  // The errand stays, so the confirmation link can be opened again with the same result.
  account.confirmed = true;
  return page('Thank you', '<p>You can log in now.</p>');
}

function changePassword(call: Call) {
  const errand = errandOf(call);
  const { state, body } = call;
  errand.account.password = String(body.password);
  // Removing the errand makes the link work for one change only.
  state.data.errands = state.data.errands.filter((one) => one !== errand);
  return page('Saved', '<p>You can log in now.</p>');
}

export default {
  seed: () => ({ mails: [], errands: [] }),
  openRoutes: {
    'POST users/password': mailTo('password'),
    'POST users/confirmation': mailTo('confirmation'),
  },
  rootRoutes: {
    'GET mails/:token': open,
    'POST mails/:token': changePassword,
  },
} satisfies Subject;
