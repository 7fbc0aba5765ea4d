import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** A user's message to the support team, with the client's current log. */
export default class Feedback extends Model {
  declare [Type]: 'feedback';

  @attr() declare log?: unknown;
  @attr('string') declare subject: string | null;
  @attr('string') declare ticket_number: string | null;
}
