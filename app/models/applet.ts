import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** A page that the boxes of a room and its clients host together. */
export default class Applet extends Model {
  declare [Type]: 'applet';

  @attr('string') declare client_url: string;
  @attr('string') declare name: string;
}
