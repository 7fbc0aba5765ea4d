import { enumerate, type ValueOf } from './values.ts';

export const QuestionTypes = enumerate('multi_letter', 'multi_number', 'true_false', 'yes_no', 'emoji', 'free_form');
export type QuestionType = ValueOf<typeof QuestionTypes>;

/** The colours of a poll's answers, in the order of the answers. */
export const AnswerColors = [
  'rgb(59,127,196)',
  'rgb(119,178,97)',
  'rgb(225,104,106)',
  'rgb(202,180,197)',
  'rgb(131,75,221)',
  'rgb(201,66,203)',
  'rgb(249,155,37)',
  'rgb(77,182,172)',
] as const;

export const PollSources = enumerate('background', 'room', 'whiteboard');
