import type { Subject } from '../subject.ts';

/** Hints and the survey that the client shows now and then; there are none. */
export default {
  routes: {
    'GET nudge': () => undefined,
    'PATCH users/nudge': () => undefined,
    'GET asknicely/inappsurvey': () => undefined,
  },
} satisfies Subject;
