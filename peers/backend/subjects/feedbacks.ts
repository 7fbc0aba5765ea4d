/*
 * Stores the feedback that a user sends for a ticket, after checking the ticket's number.
 */
import { Refusal } from '../reply.ts';
import type { Subject } from '../subject.ts';

interface Feedback {
  log: unknown;
  subject: string;
  ticket_number: string;
}

declare module '../state.ts' {
  interface Data {
    feedbacks: Feedback[];
  }
}

/** The logs that users send to the support, each for a ticket. */
export default {
  seed: () => ({ feedbacks: [] }),
  routes: {
    'POST feedbacks': ({ body, state }) => {
      const feedback = body.feedback as Feedback;
      // Accepts digits only: `123` passes, while `#123` is refused before anything is stored.
      if (!/^\d+$/.test(feedback.ticket_number)) {
        throw new Refusal(422, { errors: { ticket_number: ['is not the number of a ticket'] } });
      }
      state.data.feedbacks.push(feedback);
      // The id appears only in this reply and isn't kept with the feedback.
      return { feedback: { id: state.nextId() } };
    },
  },
} satisfies Subject;
