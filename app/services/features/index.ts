import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type CacheService from '../cache/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';

/**
 * Tells which of these the client offers: text announcements, video announcements, sharing messages, sharing links.
 * This depends on the organisation, the user, the device and the room's box.
 */
export default class FeaturesService extends DuruService {
  @service declare cache: CacheService;
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;
  @service declare socket: SocketService;

  get hasTextAnnouncements() {
    const { isAnnouncer, isGuest } = this.currentUser;
    return !isGuest && (this.cache.announcementGroups.length > 0 || isAnnouncer);
  }

  get hasVideoAnnouncements() {
    const hasGroups = this.cache.videoAnnouncementGroups.length > 0;
    return this.platform.hasBroadcast && !this.currentUser.isGuest && hasGroups;
  }

  get hasShareMessage() {
    return this.currentUser.enableShareMessage && this.socket.hasShareMessageFeature;
  }

  /**
   * Tells whether the client offers to share a link. It doesn't if users can share messages in this room, because a
   * message can contain the link.
   */
  get hasShareLink() {
    return this.currentUser.enableShareLink && !this.hasShareMessage;
  }
}
