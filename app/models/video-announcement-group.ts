import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';
import type { BoxEntry } from './announcement-group.ts';

/** A named set of boxes that live video announcements go to. */
export default class VideoAnnouncementGroup extends Model {
  declare [Type]: 'video-announcement-group';

  @attr() declare boxes?: BoxEntry[] | null;
  @attr('string') declare name: string;
}
