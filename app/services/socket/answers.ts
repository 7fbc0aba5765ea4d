/*
 * Turns a poll question into the labels a student chooses from, according to the question's type.
 * Letters and numbers are cut from fixed lists, true/false and yes/no have fixed pairs, and emojis
 * are looked up in the table passed in. A missing question or another type gives an empty list.
 */
import { QuestionTypes } from '../../lib/enums/index.ts';
import type { PollEmojis, Question } from './wire.ts';

export interface AnswerLabel {
  label: string;
  emojiId?: string;
  emojiUrl?: string | null;
}

const LETTERS = [...'ABCDEFGH'];
const NUMBERS = [...'12345678'];
const labels = (texts: string[]): AnswerLabel[] => texts.map((label) => ({ label }));

/** What a student may choose from; the index into this list is the answer. */
export function formatAnswers(question: Question | null | undefined, emojis: PollEmojis | null, secure: boolean) {
  const answers = question?.answers ?? [];
  switch (question?.type) {
    case QuestionTypes.MULTI_LETTER:
      // Three answers give A, B and C. The list ends at H, so a ninth answer gets no label.
      return labels(LETTERS.slice(0, answers.length));
    case QuestionTypes.MULTI_NUMBER:
      return labels(NUMBERS.slice(0, answers.length));
    case QuestionTypes.TRUE_FALSE:
      return labels(['True', 'False']);
    case QuestionTypes.YES_NO:
      return labels(['Yes', 'No']);
    case QuestionTypes.EMOJI:
      return answers.map(({ emoji_id, label }): AnswerLabel => {
        const emojiId = emoji_id?.toString();
        // The own-property check keeps an id such as "constructor" from finding something that the
        // object inherits.
        const emoji = emojiId !== undefined && emojis && Object.hasOwn(emojis, emojiId) ? emojis[emojiId] : undefined;
        const text = label ?? emoji?.name ?? '';
        return { emojiId, emojiUrl: secure ? emoji?.secure_url : emoji?.url, label: text.trim() };
      });
    default:
      return [];
  }
}
