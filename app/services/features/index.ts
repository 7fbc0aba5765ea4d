import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type CacheService from '../cache/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';

/** Features that depend on the user, and also on the lists in the cache or on the room. */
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

  /** If the box supports messages, this is false, because users then send links as messages. */
  get hasShareLink() {
    return this.currentUser.enableShareLink && !this.hasShareMessage;
  }
}
