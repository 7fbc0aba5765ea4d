import { FailureReason } from '../../../lib/enums/index.ts';
import { isPlainRecord } from '../../../lib/util/isPlainRecord.ts';

/** The box gives this reason when it refuses to start a second poll, or to end a poll that doesn't run. */
export const isLater = (refusal: unknown) => isPlainRecord(refusal) && refusal.reason === FailureReason.LATER;
