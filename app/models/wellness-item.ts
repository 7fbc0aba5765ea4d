import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** A video or a sound recording from the external wellbeing service. */
export default class WellnessItem extends Model {
  declare [Type]: 'wellness-item';

  @attr('boolean') declare audio_only: boolean;
  @attr('string') declare category: string | null;
  @attr('number') declare duration: number | null;
  @attr('string') declare thumbnail_url: string | null;
  @attr('string') declare title: string | null;
  @attr('string') declare url: string | null;
}
