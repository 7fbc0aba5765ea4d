import { AnswerColors } from '../../../lib/enums/index.ts';
import type { AnswerLabel, Responder } from '../../../services/socket/index.ts';

export const SORT_TYPES = [
  { value: 'joined_at', text: 'student_feedback_results.sort_types_joined_at_option' },
  { value: 'responded_at', text: 'student_feedback_results.sort_types_responded_at_option' },
  { value: 'responder', text: 'student_feedback_results.sort_types_responder_option' },
  { value: 'response', text: 'student_feedback_results.sort_types_response_option' },
] as const;

export const SORT_DIRECTIONS = [
  { value: 'ascending', text: 'student_feedback_results.sort_directions_ascending_option' },
  { value: 'descending', text: 'student_feedback_results.sort_directions_descending_option' },
] as const;

export type SortType = (typeof SORT_TYPES)[number];
export type SortDirection = (typeof SORT_DIRECTIONS)[number];

/** The colour of the pie chart when nobody has answered. */
export const EMPTY_COLOUR = '#38526d';

/** Returns the colour that marks an answer of a poll. After the last colour, the first comes again. */
export const colourOf = (answer: number) => AnswerColors[answer % AnswerColors.length] ?? EMPTY_COLOUR;

export const responseOf = ({ responses }: Responder, questionIndex: number) => responses?.[questionIndex] ?? null;

/** Counts the students who have chosen each answer. */
export function countAnswers(answers: AnswerLabel[], responders: Responder[], questionIndex: number) {
  const chosen = responders.map((responder) => responseOf(responder, questionIndex)?.answer);
  return answers.map((_, position) => chosen.filter((answer) => answer === position).length);
}

export const percentageOf = (part: number, total: number) => `${total === 0 ? 0 : Math.round((part / total) * 100)}%`;

/** Returns the answers that somebody has chosen, with their share of all choices. */
export function sharesOf(answers: AnswerLabel[], counts: number[]) {
  const total = counts.reduce((sum, count) => sum + count, 0);
  return answers.flatMap(({ label }, position) => {
    const count = counts[position] ?? 0;
    const share = `${((count / total) * 100).toFixed(1)}%`;
    return count > 0 ? [{ colour: colourOf(position), count, label, share }] : [];
  });
}

type Key = string | null | undefined;

/**
 * Compares two keys by the codes of their characters, not by the alphabet of a language. A missing key counts as the
 * greatest.
 */
function compareKeys(a: Key, b: Key) {
  if (a === b || (!a && !b)) return 0;
  if (!a || !b) return a ? -1 : 1;
  return a > b ? 1 : -1;
}

export function sortResponders(
  responders: Responder[],
  answers: AnswerLabel[],
  questionIndex: number,
  sortType: SortType['value'],
  direction: SortDirection['value'],
) {
  const keyOf = (responder: Responder): Key => {
    const response = responseOf(responder, questionIndex);
    if (sortType === 'joined_at') return responder.joined_at;
    if (sortType === 'responded_at') return response?.responded_at;
    if (sortType === 'responder') return responder.name?.toLowerCase();
    const answer = response?.answer;
    return (typeof answer === 'number' ? answers[answer]?.label : answer)?.toLowerCase();
  };
  const sign = direction === 'ascending' ? 1 : -1;
  // Reverse the comparison, not the list, so that responders with equal keys keep the box's order.
  return [...responders].sort((a, b) => sign * compareKeys(keyOf(a), keyOf(b)));
}
