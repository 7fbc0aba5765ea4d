import { service } from '@ember/service';
import Model, { attr } from '@warp-drive/legacy/model';
import type { Type } from '@warp-drive/core/types/symbols';
import type CurrentUserService from '../services/current-user/index.ts';
import type PlatformService from '../services/platform/index.ts';
import type StoreService from '../services/store/index.ts';

export interface Screen {
  /** The number of the screen in its room. The first screen is number 1. */
  room_position: number;
  screen_name: string;
  supports_vp9: boolean;
}

export default class Room extends Model {
  declare [Type]: 'room';
  declare store: StoreService;

  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;

  @attr('string') declare box_id: string | null;
  @attr('boolean') declare cia_override: boolean;
  @attr('boolean') declare containerised: boolean;
  @attr('boolean') declare favourite: boolean;
  @attr('string') declare ip_address: string | null;
  @attr('boolean') declare is_online: boolean;
  @attr('string') declare mac_address: string | null;
  @attr('string') declare name: string;
  @attr('string') declare pair_public_key: string | null;
  @attr('string') declare room_group_id: string | null;
  /** The ids of the rooms that a combined room consists of. */
  @attr() declare room_ids?: string[] | null;
  @attr() declare screens?: Screen[] | null;
  @attr('string') declare short: string | null;
  @attr('boolean') declare supports_https: boolean;
  @attr('boolean') declare supports_https_plaintext: boolean;
  @attr('boolean') declare supports_text_notifications: boolean;
  @attr('boolean') declare supports_video_announcements: boolean;
  @attr('string') declare type: string | null;
  @attr('date') declare visited_at: Date | null;
  @attr('string') declare wildcard_hostname: string | null;

  /** Stores a change that the backend has accepted. A plain assignment would hide all later answers of the backend. */
  confirm(attributes: { favourite: boolean }) {
    this.store.push({ data: { attributes, id: this.id, type: 'room' } } as never);
  }

  /**
   * Is true for the user's default room. The user's own record tells which one it is: the stored list of rooms may be
   * older than a change on another device.
   */
  get default() {
    return this.id !== null && this.id === this.currentUser.user?.default_room_id?.toString();
  }

  get isInactive() {
    return !this.is_online;
  }

  /**
   * True when this page was loaded over HTTPS, but the room's box offers no secure link. Browsers let such a page open
   * only secure links.
   */
  get isUnsupported() {
    return this.platform.isHttpsContext && !this.supports_https;
  }

  get isInactiveOrUnsupported() {
    return this.isInactive || this.isUnsupported;
  }

  get isRoomCombination() {
    return this.type === 'room_combination';
  }

  get multipleBoxes() {
    return this.screenCount > 1;
  }

  get screenCount() {
    return this.screens?.length ?? 0;
  }
}
