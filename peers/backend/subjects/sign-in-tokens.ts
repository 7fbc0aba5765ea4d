/*
 * Lets another program pass a user on to the client: `issueToken` files a random token beside an
 * e-mail address, and the exchange route trades it for that account's credentials. Both work on
 * the `sign_in_tokens` list in the backend's state.
 */
import { randomUUID } from 'node:crypto';
import { found, Refusal } from '../reply.ts';
import type { State } from '../state.ts';
import type { Subject } from '../subject.ts';

declare module '../state.ts' {
  interface Data {
    sign_in_tokens: { token: string; email: string }[];
  }
}

/** Creates a token with which another program opens the client and signs its user in. Each token works once. */
export function issueToken({ data }: State, email: string) {
  const token = randomUUID();
  data.sign_in_tokens.push({ token, email });
  return token;
}

export default {
  seed: () => ({ sign_in_tokens: [] }),
  openRoutes: {
    'POST users/exchange_auto_sign_in_token': ({ body, query, state: { data } }) => {
      // A token in the body wins. The query counts only when the body has none.
      const wanted = body.token ?? query.get('token');
      const issued = data.sign_in_tokens.find(({ token }) => token === wanted);
      if (!issued) throw new Refusal(401, { error: 'This token has been used, or never existed.' });
      // The token is spent before the account lookup, so it is gone even if that lookup fails.
      data.sign_in_tokens = data.sign_in_tokens.filter((other) => other !== issued);
      const { organisation_id, user } = found(data.accounts.find((account) => account.user.email === issued.email));
      return { email: user.email, auth_token: user.auth_token, organisation_id };
    },
  },
} satisfies Subject;
