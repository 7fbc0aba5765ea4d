/** The time limits for answers, in seconds. Null means no limit. */
export const TIME_LIMITS = [
  {
    value: null,
    assessmentText: 'student_assessment_wizard_selector.no_time_limit_label',
    pollText: 'route_student_polling.no_time_limit_label',
  },
  {
    value: 15,
    assessmentText: 'student_assessment_wizard_selector.15_sec_limit_label',
    pollText: 'route_student_polling.15_sec_limit_label',
  },
  {
    value: 30,
    assessmentText: 'student_assessment_wizard_selector.30_sec_limit_label',
    pollText: 'route_student_polling.30_sec_limit_label',
  },
  {
    value: 60,
    assessmentText: 'student_assessment_wizard_selector.1_min_limit_label',
    pollText: 'route_student_polling.1_min_limit_label',
  },
  {
    value: 120,
    assessmentText: 'student_assessment_wizard_selector.2_min_limit_label',
    pollText: 'route_student_polling.2_min_limit_label',
  },
  {
    value: 180,
    assessmentText: 'student_assessment_wizard_selector.3_min_limit_label',
    pollText: 'route_student_polling.3_min_limit_label',
  },
] as const;

export type TimeLimit = (typeof TIME_LIMITS)[number];
