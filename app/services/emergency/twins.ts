import type { Emergency } from './records.ts';

/** Two equal emergencies that began within this time come from one user who has pressed twice. */
const TWIN_MS = 300_000;

/**
 * Returns the emergency with its twins. If the backend answers late and the user orders the same emergency again, it may
 * raise two, which must end together.
 */
export const withTwins = (emergency: Emergency, running: Emergency[]) => [
  emergency,
  ...running.filter(
    (one) =>
      one.id !== emergency.id &&
      one.user_id === emergency.user_id &&
      one.emergency_type_id === emergency.emergency_type_id &&
      one.room_group_id === emergency.room_group_id &&
      one.box_ids === emergency.box_ids &&
      Math.abs(Date.parse(one.created_at) - Date.parse(emergency.created_at)) < TWIN_MS,
  ),
];
