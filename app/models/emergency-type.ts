import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** What kind of alarm somebody can raise. */
export default class EmergencyType extends Model {
  declare [Type]: 'emergency-type';

  @attr('boolean') declare deliver_to_devices: boolean;
  @attr('boolean') declare deliver_to_displays: boolean;
  @attr('string') declare name: string;
  @attr('string') declare splash_url: string | null;
}
