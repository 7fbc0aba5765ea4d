/*
 * Offers a user one hint at a time and remembers which ones that user has closed. Closing adds a
 * pair of user and nudge id to the shared state, and the next request skips that nudge and moves
 * on in list order. The seed is empty, so there is nothing to offer until nudges are put into the
 * state. Apart from that, it hands out the address of a survey page and serves this page and a
 * picture.
 */
import { page, Reply } from '../reply.ts';
import type { Subject } from '../subject.ts';

interface Nudge {
  id: string;
  title: string;
  text: string;
  url: string;
}

declare module '../state.ts' {
  interface Data {
    /** Hints for users. Each user gets the first nudge that they haven't closed. */
    nudges: Nudge[];
    closedNudges: { user: string; id: string }[];
  }
}

const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 460 400"><rect width="460" height="400" fill="#cde9f5"/>' +
  '<path d="M0 300 140 160l90 90 110-120 120 130v140H0z" fill="#8cbd8c"/><circle cx="370" cy="80" r="36" fill="#ffd45c"/></svg>';

/** The survey tells the client when it can be seen, and when it is over. */
const SURVEY = `
  <p>How likely are you to recommend Duru to a colleague?</p>
  <button onclick="parent.postMessage({ key: 'finished' }, '*')">10</button>
  <script>addEventListener('load', () => parent.postMessage({ key: 'conversation_loaded' }, '*'))</script>`;

export default {
  seed: () => ({ nudges: [], closedNudges: [] }),
  routes: {
    'GET nudge': ({ base, party, state }) => {
      const isClosed = (nudge: Nudge) =>
        state.data.closedNudges.some(
          ({ id, user }) => id === nudge.id && user === (party?.kind === 'user' ? party.account.user.id : ''),
        );
      const nudge = state.data.nudges.find((one) => !isClosed(one));
      // A url that starts with a slash is a path on this backend and needs the base; others pass
      // unchanged. With no open nudge left, the result is undefined.
      return nudge && { ...nudge, url: nudge.url.startsWith('/') ? base + nudge.url : nudge.url };
    },
    'PATCH users/nudge': ({ body, party, state }) => {
      if (party?.kind !== 'user') return;
      // Becomes a string because isClosed compares strictly: a number 3 would never equal the id
      // '3'.
      state.data.closedNudges.push({ user: party.account.user.id, id: String(body.nudge_id) });
    },
    'GET asknicely/inappsurvey': ({ base }) => ({ url: `${base}/survey` }),
  },
  rootRoutes: {
    'GET survey': () => page('Survey', SURVEY),
    'GET pictures/nudge.svg': () => new Reply(PICTURE, 'image/svg+xml'),
  },
} satisfies Subject;
