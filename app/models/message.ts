import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** A message in the user's inbox. */
export default class Message extends Model {
  declare [Type]: 'message';

  @attr('string') declare author: string | null;
  @attr('string') declare avatar: string | null;
  @attr('string') declare content: string | null;
  @attr('date') declare deleted_at: Date | null;
  @attr('string') declare opened_at: string | null;
  @attr('date') declare publish_at: Date | null;
  @attr('string') declare subject: string | null;
}
