import { QuestionTypes, type QuestionType } from '../../../lib/enums/index.ts';

/** The kinds of questions that a teacher can ask on the screen for assessments. */
export const KINDS = [
  {
    type: QuestionTypes.MULTI_LETTER,
    icon: 'alphabetical',
    labels: [...'ABCDEFGH'],
    text: 'student_assessment_wizard_selector.multi_choice_alphabetical_label',
  },
  {
    type: QuestionTypes.MULTI_NUMBER,
    icon: 'numerical',
    labels: [...'12345678'],
    text: 'student_assessment_wizard_selector.multi_choice_num_label',
  },
  {
    type: QuestionTypes.TRUE_FALSE,
    icon: 'true-false',
    labels: ['True', 'False'],
    text: 'student_assessment_wizard_selector.true_false_label',
  },
  {
    type: QuestionTypes.YES_NO,
    icon: 'yes-no',
    labels: ['Yes', 'No'],
    text: 'student_assessment_wizard_selector.yes_no_label',
  },
  {
    type: QuestionTypes.FREE_FORM,
    icon: 'text-tool',
    labels: [],
    text: 'student_assessment_wizard_selector.free_form_label',
  },
] as const;

export type Kind = (typeof KINDS)[number];

const MULTIPLE_CHOICE: QuestionType[] = [QuestionTypes.MULTI_LETTER, QuestionTypes.MULTI_NUMBER];

export const isMultipleChoice = (kind: Kind) => MULTIPLE_CHOICE.includes(kind.type);

/** Returns the question as the box expects it. Only the answers of a multiple-choice question have labels. */
export function assessmentQuestion(kind: Kind, labels: string[], correctAnswers: number[], time_limit: number | null) {
  const answers = labels.map((label, position) => {
    const correct = correctAnswers.includes(position);
    return isMultipleChoice(kind) ? { correct, label } : { correct };
  });
  return { answers, time_limit, type: kind.type };
}
