import { QuestionTypes } from '../../../lib/enums/index.ts';
import { arrayP, stringP, unknownP, type Validated } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { amountP, anyRecordP, fieldsP, listP, mapP, maybeP, numberOrTextP, textP } from '../shapes.ts';
import { field, keptField } from '../subject.ts';

type PollType = 'instant';

const answerP = fieldsP({ emoji_id: maybeP(numberOrTextP), label: maybeP(textP) });
const questionP = fieldsP({
  type: stringP,
  answers: maybeP(arrayP(answerP)),
  label: maybeP(textP),
  time_limit: maybeP(amountP),
  time_remaining: maybeP(amountP),
});
export type Question = Validated<typeof questionP>;

const pictureP = fieldsP({ secure_url: maybeP(stringP), url: maybeP(stringP) });
export type Picture = Validated<typeof pictureP>;

/** The answer's place in the question's list; free-form answers have a label. */
const responseP = fieldsP({ answer: maybeP(numberOrTextP), label: maybeP(textP), responded_at: maybeP(stringP) });
export type QuestionResponse = Validated<typeof responseP>;

const responderP = fieldsP({
  name: maybeP(textP),
  joined_at: maybeP(stringP),
  responses: maybeP(arrayP(maybeP(responseP))),
});
export type Responder = Validated<typeof responderP>;

const templateP = fieldsP({ name: textP, questions: arrayP(questionP) });
export type Template = Validated<typeof templateP>;

const instantPollP = fieldsP({
  questions: maybeP(arrayP(questionP)),
  responders: maybeP(listP(responderP)),
  screenshots: maybeP(listP(pictureP)),
  started_at: unknownP,
  template_id: unknownP,
  user_id: maybeP(textP),
  user_type: maybeP(stringP),
});
export type InstantPoll = Validated<typeof instantPollP>;

const pollEmojisP = mapP(fieldsP({ name: maybeP(textP), secure_url: maybeP(stringP), url: maybeP(stringP) }));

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
    changed: (room: Room) => {
      room.questionReceivedAt = room.question && Date.now();
      if (!room.question) room.typedAnswer = '';
    },
  },
  questionReceivedAt: field<number | null>(null),
  /** What the student has typed. The question goes with a lost link and comes back, and so must a long text. */
  typedAnswer: keptField(''),

  /** The whole of the running poll, when this user has started it. */
  ownInstantPoll: { key: 'instant_poll', shape: instantPollP, empty: null, take: takeInstantPoll },
  /** Who runs the poll. Everybody gets this. */
  instantPoll: field<Pick<InstantPoll, 'started_at' | 'template_id' | 'user_id' | 'user_type'> | null>(null),
  instantPollReceivedAt: field<number | null>(null),

  continuousPoll: { key: 'continuous_poll', shape: anyRecordP, empty: null },
  pollTemplates: { key: 'poll_templates', shape: mapP(templateP), empty: null },
  pollEmojis: {
    key: 'poll_emojis',
    shape: pollEmojisP,
    empty: null,
    changed: (room: Room) => {
      for (const [id, emoji] of Object.entries(room.pollEmojis ?? {})) prefetch(room, 'poll_emoji', emoji, id);
    },
  },
};

export const roomLeft = (room: Room) => void (room.typedAnswer = '');

function takeInstantPoll(room: Room, poll: InstantPoll | null) {
  const isMine = poll !== null && room.pollIsMine(poll);
  const isUpdate = isMine && room.instantPoll !== null;
  const hasStopped = room.instantPollIsMine && poll === null;
  if (isMine) room.instantPollReceivedAt = Date.now();
  const { started_at, template_id, user_id, user_type } = poll ?? {};
  room.instantPoll = poll && { started_at, template_id, user_id, user_type };
  room.ownInstantPoll = isMine ? poll : null;

  if (isUpdate) room.trigger('my_poll_updated');
  else if (isMine) {
    room.trigger('my_poll_started');
    for (const screenshot of poll.screenshots ?? []) prefetch(room, 'poll_screenshot', screenshot);
  }
  if (hasStopped) {
    room.trigger('my_poll_stopped');
    room.instantPollReceivedAt = null;
  }
}

/** Fetches a picture ahead of its use. */
function prefetch(
  { currentUser, logger, platform }: Room,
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
  instantPollIsMine: (room: Room) => room.instantPoll !== null && room.pollIsMine(room.instantPoll),
  instantPollIsNotMine: (room: Room) => room.instantPoll !== null && !room.instantPollIsMine,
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
  pollIsMine: (room: Room, poll: { user_id?: string | null; user_type?: string | null }) =>
    poll.user_type === room.currentUser.userType && poll.user_id === room.currentUser.boxUserId,

  startDefaultPoll: (room: Room, type: PollType, questions: object[], delay: number) =>
    room.request('poll_start', { delay, questions, type, version: 2 }),
  startTemplatePoll: (room: Room, type: PollType, template_id: string, overrides: object[], delay: number) =>
    room.request('poll_start', { delay, overrides, template_id, type, version: 2 }),
  stopPoll: (room: Room, type: PollType) => room.request('poll_stop', { type }),
  markPollActive: (room: Room, type: PollType, active: boolean) => room.request('poll_active', { active, type }),

  respondToQuestion: (room: Room, answer: number) => room.request('poll_respond', { answer }),
  respondToFreeFormQuestion: (room: Room, label: string) => room.request('poll_respond', { label, version: 2 }),

  /** What a student may choose from; the index into this list is the answer. */
  formatAnswers: (room: Room, question?: Question | null): AnswerLabel[] => {
    const { platform, pollEmojis } = room;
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
