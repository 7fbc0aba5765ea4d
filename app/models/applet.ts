import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** A web page that runs on a room's box, and in the clients that have opened it. */
export default class Applet extends Model {
  declare [Type]: 'applet';

  @attr('string') declare client_url: string;
  @attr('string') declare name: string;
}
