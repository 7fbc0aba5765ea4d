/*
 * Supplies the ready-made polls that a start request can name by its `template_id`. Each has a
 * single emoji question without a time limit.
 */
import type { Question } from './poll.ts';

interface Template {
  name: string;
  questions: Question[];
}

/** Each emoji has a picture of the same name in this folder. */
export const EMOJIS = ['great', 'good', 'okay', 'sad', 'upset'];

/**
 * Turns pairs into answers: `['good', 'Just right']` becomes `{ emoji_id: 'good', label: 'Just
 * right' }`. The order of the pairs matters, because a response names its answer by index.
 */
const emojiPoll = (name: string, answers: [emoji_id: string, label: string][]): Template => {
  const question = { answers: answers.map(([emoji_id, label]) => ({ emoji_id, label })), label: name };
  return { name, questions: [{ ...question, time_limit: null, type: 'emoji' }] };
};

export const TEMPLATES = new Map([
  [
    'feeling',
    emojiPoll('How do you feel today?', [
      ['great', 'Great'],
      ['good', 'Good'],
      ['okay', 'Okay'],
      ['sad', 'Sad'],
      ['upset', 'Upset'],
    ]),
  ],
  [
    'pace',
    emojiPoll('How was the pace of this lesson?', [
      ['good', 'Just right'],
      ['okay', 'Too slow'],
      ['upset', 'Too fast'],
    ]),
  ],
  [
    'understood',
    emojiPoll('Did you understand?', [
      ['great', 'Yes'],
      ['okay', 'Partly'],
      ['sad', 'Not yet'],
    ]),
  ],
]);
