import { QuestionTypes } from '../../../lib/enums/index.ts';
import {
  amountP,
  anyRecordP,
  arrayP,
  fieldsP,
  numberOrTextP,
  stringP,
  textP,
  unknownP,
  type Validated,
  wordsP,
} from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { tolerantListP, tolerantMapP, maybeP } from '../../../lib/validation/tolerant.ts';
import { field, keptField } from '../subject.ts';

type PollType = 'instant';

/** The client cuts the typed answers that it receives from the box to this many letters. */
const LONGEST_ANSWER = 10_000;

const answerP = fieldsP({ emoji_id: maybeP(numberOrTextP), label: maybeP(wordsP()) });
const questionP = fieldsP({
  type: stringP,
  answers: maybeP(arrayP(answerP)),
  label: maybeP(wordsP()),
  time_limit: maybeP(amountP),
  time_remaining: maybeP(amountP),
});
export type Question = Validated<typeof questionP>;

const pictureP = fieldsP({ secure_url: maybeP(stringP), url: maybeP(stringP) });
export type Picture = Validated<typeof pictureP>;

/** `answer` is the index in the question's list of answers. A free-form answer has a `label` instead. */
const responseP = fieldsP({
  answer: maybeP(numberOrTextP),
  label: maybeP(wordsP(LONGEST_ANSWER)),
  responded_at: maybeP(stringP),
});
export type QuestionResponse = Validated<typeof responseP>;

const responderP = fieldsP({
  name: maybeP(wordsP()),
  joined_at: maybeP(stringP),
  responses: maybeP(arrayP(maybeP(responseP))),
});
export type Responder = Validated<typeof responderP>;

const templateP = fieldsP({ name: wordsP(), questions: arrayP(questionP) });
export type Template = Validated<typeof templateP>;

const instantPollP = fieldsP({
  questions: maybeP(arrayP(questionP)),
  responders: maybeP(tolerantListP(responderP)),
  screenshots: maybeP(tolerantListP(pictureP)),
  started_at: unknownP,
  template_id: unknownP,
  user_id: maybeP(textP),
  user_type: maybeP(stringP),
});
export type InstantPoll = Validated<typeof instantPollP>;

const pollEmojisP = tolerantMapP(
  fieldsP({ name: maybeP(wordsP()), secure_url: maybeP(stringP), url: maybeP(stringP) }),
);

export interface Events {
  my_poll_started: [];
  my_poll_stopped: [];
  my_poll_updated: [];
}

export const state = {
  /** The question that this student has to answer. */
  question: {
    key: 'question',
    shape: questionP,
    empty: null,
    changed: (socket: SocketService) => {
      socket.questionReceivedAt = socket.question && Date.now();
      if (!socket.question) forgetAnswer(socket);
    },
  },
  questionReceivedAt: field<number | null>(null),
  /**
   * The answer that the student has typed. It stays when the connection is lost or an alarm comes, because the question
   * comes back later.
   */
  typedAnswer: keptField(''),
  /** The last answer that the box has accepted: its index in the list of answers, or the typed text. */
  acceptedAnswer: keptField<number | string | null>(null),
  /** When the last poll of the room began. After a lost connection, this tells whether the same question goes on. */
  lastPollStart: keptField<unknown>(undefined),

  /** All data of the running poll, if this user has started it. */
  ownInstantPoll: { key: 'instant_poll', shape: instantPollP, empty: null, take: takeInstantPoll },
  /**
   * The last poll that this user has started, with its answers. It stays when the poll has ended or the connection is
   * lost.
   */
  lastPoll: keptField<InstantPoll | null>(null),
  /** The part of the current poll that all clients in the room get. It says who runs the poll. */
  instantPoll: field<Pick<InstantPoll, 'started_at' | 'template_id' | 'user_id' | 'user_type'> | null>(null),
  instantPollReceivedAt: field<number | null>(null),

  continuousPoll: { key: 'continuous_poll', shape: anyRecordP, empty: null },
  pollTemplates: { key: 'poll_templates', shape: tolerantMapP(templateP), empty: null },
  pollEmojis: {
    key: 'poll_emojis',
    shape: pollEmojisP,
    empty: null,
    changed: (socket: SocketService) => {
      for (const [id, emoji] of Object.entries(socket.pollEmojis ?? {})) prefetch(socket, 'poll_emoji', emoji, id);
    },
  },
};

export function roomForgotten(socket: SocketService) {
  socket.lastPoll = null;
  forgetAnswer(socket);
}

function forgetAnswer(socket: SocketService) {
  socket.typedAnswer = '';
  socket.acceptedAnswer = null;
}

function takeInstantPoll(socket: SocketService, poll: InstantPoll | null) {
  if (poll && poll.started_at !== socket.lastPollStart) {
    // The question for which the student was writing may have ended while they were away.
    forgetAnswer(socket);
    socket.lastPollStart = poll.started_at;
  }
  const isMine = poll !== null && socket.pollIsMine(poll);
  const isUpdate = isMine && socket.instantPoll !== null;
  const hasStopped = socket.instantPollIsMine && poll === null;
  if (isMine) socket.instantPollReceivedAt = Date.now();
  const { started_at, template_id, user_id, user_type } = poll ?? {};
  socket.instantPoll = poll && { started_at, template_id, user_id, user_type };
  socket.ownInstantPoll = isMine ? poll : null;
  if (isMine) socket.lastPoll = poll;

  if (isUpdate) socket.trigger('my_poll_updated');
  else if (isMine) {
    socket.trigger('my_poll_started');
    // The pictures of the next question can have the same addresses.
    socket.currentUser.clearObjectUrls('poll_screenshot');
    for (const screenshot of poll.screenshots ?? []) prefetch(socket, 'poll_screenshot', screenshot);
  }
  if (hasStopped) {
    socket.trigger('my_poll_stopped');
    socket.instantPollReceivedAt = null;
  }
}

/** Fetches a picture before it is needed, so that it appears at once. */
function prefetch(
  { currentUser, logger, platform }: SocketService,
  type: 'poll_emoji' | 'poll_screenshot',
  { secure_url, url }: Validated<typeof pictureP>,
  id?: string,
) {
  const address = platform.isHttpsContext ? secure_url : url;
  if (!address) return;
  currentUser.getObjectUrl(type, id ?? address, address).catch((error: unknown) => {
    logger.warn('failed to fetch a picture of a poll', { error });
  });
}

export const getters = {
  instantPollIsMine: (socket: SocketService) => socket.instantPoll !== null && socket.pollIsMine(socket.instantPoll),
  instantPollIsNotMine: (socket: SocketService) => socket.instantPoll !== null && !socket.instantPollIsMine,
};

export interface AnswerLabel {
  label: string;
  emojiId?: string;
  emojiUrl?: string | null;
}

const LETTERS = [...'ABCDEFGH'];
const NUMBERS = [...'12345678'];
const labels = (texts: string[]): AnswerLabel[] => texts.map((label) => ({ label }));

export const methods = {
  pollIsMine: (socket: SocketService, poll: { user_id?: string | null; user_type?: string | null }) =>
    poll.user_type === socket.currentUser.userType && poll.user_id === socket.currentUser.boxUserId,

  startDefaultPoll: (socket: SocketService, type: PollType, questions: object[], delay: number) =>
    socket.request('poll_start', { delay, questions, type, version: 2 }),
  startTemplatePoll: (socket: SocketService, type: PollType, template_id: string, overrides: object[], delay: number) =>
    socket.request('poll_start', { delay, overrides, template_id, type, version: 2 }),
  stopPoll: (socket: SocketService, type: PollType) => socket.request('poll_stop', { type }),
  markPollActive: (socket: SocketService, type: PollType, active: boolean) =>
    socket.request('poll_active', { active, type }),

  respondToQuestion: async (socket: SocketService, answer: number) => {
    await socket.request('poll_respond', { answer });
    socket.acceptedAnswer = answer;
  },
  respondToFreeFormQuestion: async (socket: SocketService, label: string) => {
    await socket.request('poll_respond', { label, version: 2 });
    socket.acceptedAnswer = label;
  },

  /** The answers that a student may choose from. The index in this list is sent to the box. */
  formatAnswers: (socket: SocketService, question?: Question | null): AnswerLabel[] => {
    const { platform, pollEmojis } = socket;
    const answers = question?.answers ?? [];
    switch (question?.type) {
      case QuestionTypes.MULTI_LETTER:
        return labels(LETTERS.slice(0, answers.length));
      case QuestionTypes.MULTI_NUMBER:
        return labels(NUMBERS.slice(0, answers.length));
      case QuestionTypes.TRUE_FALSE:
        return labels(['True', 'False']);
      case QuestionTypes.YES_NO:
        return labels(['Yes', 'No']);
      case QuestionTypes.EMOJI:
        return answers.map(({ emoji_id, label }) => {
          const emojiId = emoji_id?.toString();
          const emoji =
            emojiId !== undefined && pollEmojis && Object.hasOwn(pollEmojis, emojiId) ? pollEmojis[emojiId] : undefined;
          const text = label ?? emoji?.name ?? '';
          return { emojiId, emojiUrl: platform.isHttpsContext ? emoji?.secure_url : emoji?.url, label: text.trim() };
        });
      default:
        return [];
    }
  },
};
