import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';

export interface BoxEntry {
  id: string;
  supports_text_notifications?: boolean;
  supports_video_announcements?: boolean;
}

/** A named set of boxes that text announcements go to. */
export default class AnnouncementGroup extends Model {
  declare [Type]: 'announcement-group';

  @attr() declare boxes?: BoxEntry[] | null;
  @attr('string') declare name: string;
}
