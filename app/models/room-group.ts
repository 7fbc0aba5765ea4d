import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

/** A group of rooms, such as a building, a floor or a wing. */
export default class RoomGroup extends Model {
  declare [Type]: 'room-group';

  @attr() declare ancestor_ids?: string[] | null;
  @attr() declare descendant_ids?: string[] | null;
  @attr('string') declare name: string;
  @attr('string') declare root_id: string | null;
  @attr('string') declare parent_id: string | null;
  @attr('boolean') declare has_children: boolean;
  @attr('boolean') declare has_rooms: boolean;

  get isTopLevel() {
    return this.id === this.root_id;
  }
}
