import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** An alarm that was raised. */
export default class Emergency extends Model {
  declare [Type]: 'emergency';

  @attr('string') declare acknowledged_at: string | null;
  @attr() declare box_list?: { id: string }[] | null;
  @attr('string') declare category: string | null;
  @attr('string') declare client_message: string | null;
  @attr('string') declare created_at: string | null;
  @attr('string') declare emergency_type_id: string | null;
  @attr('boolean') declare is_cancelled: boolean;
  @attr('boolean') declare is_device_alert: boolean;
  @attr('boolean') declare is_display_alert: boolean;
  @attr('string') declare message: string | null;
  @attr() declare notifications?: unknown;
  @attr('string') declare room_group_id: string | null;
  @attr('string') declare splash_url: string | null;
  @attr('string') declare user_id: string | null;
}
