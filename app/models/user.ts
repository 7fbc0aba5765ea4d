import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** A new account that the client sends to the backend. */
export default class User extends Model {
  declare [Type]: 'user';

  @attr('string') declare email: string | null;
  @attr('string') declare name: string | null;
  @attr('string') declare organisation_id: string | null;
  @attr('string') declare password: string | null;
  @attr('string') declare password_confirmation: string | null;
  @attr('string') declare presenter_code: string | null;
}
