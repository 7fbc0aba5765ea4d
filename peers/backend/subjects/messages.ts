/*
 * Keeps a list of messages for each organisation and serves the HTML pages that they point to.
 * Stored records hold bare paths, and a message gets the base address of the current call on its
 * way out. The handlers under routes start from messagesOf, so a call reaches messages of its own
 * organisation alone. Opening or deleting a message changes the shared record, so it counts for
 * the whole organisation and not for one user.
 */
import { badge, found, page } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';

interface Message {
  id: string;
  organisation_id: string;
  author: string;
  avatar: string;
  content: string;
  subject: string;
  publish_at: string;
  opened_at: string | null;
  deleted_at: string | null;
}

declare module '../state.ts' {
  interface Data {
    messages: Message[];
  }
}

const PAGES: Record<string, [subject: string, text: string]> = {
  evening: ['Parents’ evening on Thursday', 'All rooms of the ground floor are open from 6 pm.'],
  displays: ['New displays', 'Some rooms have larger displays now. Share your screen and see.'],
};

/**
 * The name must be a key of PAGES, which gives the subject here and the page behind content later.
 * Ids must stay between 1 and 9, because the date puts a 0 before them: id 3 gives 2026-12-03.
 */
const message = (id: number, organisation_id: string, name: string): Message => ({
  id: String(id),
  organisation_id,
  author: 'Front Office',
  avatar: '/pictures/office.svg',
  content: `/messages/${name}.html`,
  subject: found(PAGES[name])[0],
  publish_at: `2026-12-0${id}T08:00:00Z`,
  opened_at: null,
  deleted_at: null,
});

const messagesOf = ({ organisation, state }: Call) =>
  state.data.messages.filter(({ organisation_id }) => organisation_id === organisation);

const messageOf = (call: Call) => found(messagesOf(call).find(({ id }) => id === call.params.id));

/**
 * Returns a copy. Writing into the stored record would add the base again at each call.
 */
const withAddresses = ({ base }: Call, one: Message) => ({
  ...one,
  avatar: base + one.avatar,
  content: base + one.content,
});

export default {
  seed: () => ({
    messages: [
      message(1, '1', 'evening'),
      message(2, '1', 'displays'),
      message(3, '2', 'evening'),
      message(4, '3', 'displays'),
    ],
  }),
  routes: {
    'GET messages': (call) => ({ messages: messagesOf(call).map((one) => withAddresses(call, one)) }),
    'PUT messages/:id': (call) => ({
      message: withAddresses(call, Object.assign(messageOf(call), { opened_at: new Date().toISOString() })),
    }),
    'DELETE messages/:id': (call) => {
      // Looks the message up within the caller's organisation first, then removes exactly that
      // object.
      const deleted = messageOf(call);
      call.state.data.messages = call.state.data.messages.filter((other) => other !== deleted);
    },
  },
  rootRoutes: {
    'GET messages/:name.html': ({ params: { name = '' } }) => {
      const [subject, text] = found(PAGES[name]);
      return page(subject, `<p>${text}</p>`);
    },
    'GET pictures/office.svg': () => badge('S', '#1171e9'),
  },
} satisfies Subject;
