import { FailureReason } from '../../../lib/enums/index.ts';
import { isPlainRecord } from '../../../lib/util/isPlainRecord.ts';

/**
 * Whether the box has refused with the reason `LATER`. It does so when a client starts a second poll, or ends a poll
 * that doesn't run.
 */
export const isLater = (refusal: unknown) => isPlainRecord(refusal) && refusal.reason === FailureReason.LATER;
