import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/**
 * An applet is a page of a third party, for example for live captions. It runs on the displays of a room and in the
 * clients there.
 */
export default class Applet extends Model {
  declare [Type]: 'applet';

  @attr('string') declare client_url: string;
  @attr('string') declare name: string;
}
