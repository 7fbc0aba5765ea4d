import OpenFeedback from '../open-feedback.ts';

export default class Assessment extends OpenFeedback {
  kind = 'assessment' as const;
}
