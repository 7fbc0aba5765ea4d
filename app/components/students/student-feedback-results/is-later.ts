import { FailureReason } from '../../../lib/enums/index.ts';
import { isPlainRecord } from '../../../lib/util/isPlainRecord.ts';

/** The box refuses a second poll with this reason, and also the end of one that doesn't run. */
export const isLater = (refusal: unknown) => isPlainRecord(refusal) && refusal.reason === FailureReason.LATER;
