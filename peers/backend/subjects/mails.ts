import { Refusal } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';

function send({ state, body }: Call) {
  const isKnown = state.data.accounts.some(({ user }) => user.email === body.user?.email);
  if (!isKnown) throw new Refusal(422, { errors: { email: ['not found'] } });
}

export default {
  texts: {
    'not found': { de: 'ist nicht bekannt', fr: 'est introuvable', pt: 'não foi encontrado' },
  },
  openRoutes: {
    'POST users/password': send,
    'POST users/confirmation': send,
  },
} satisfies Subject;
