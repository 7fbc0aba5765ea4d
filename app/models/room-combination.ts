import Model, { attr, hasMany, type AsyncHasMany } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';
import type Room from './room.ts';

/**
 * Saving a new record of this type combines rooms, and deleting it separates them again. The combined room itself is a
 * `room`.
 */
export default class RoomCombination extends Model {
  declare [Type]: 'room-combination';

  @attr('string') declare name: string;
  @hasMany('room', { async: true, inverse: null }) declare room_ids: AsyncHasMany<Room>;
}
