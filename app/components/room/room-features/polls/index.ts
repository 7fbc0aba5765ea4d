import OpenFeedback from '../open-feedback.ts';

export default class Polls extends OpenFeedback {
  kind = 'polling' as const;
}
