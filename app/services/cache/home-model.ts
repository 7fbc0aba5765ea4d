import { tracked } from '@glimmer/tracking';
import type AnnouncementGroup from '../../models/announcement-group.ts';
import type RoomGroup from '../../models/room-group.ts';
import type Room from '../../models/room.ts';
import type VideoAnnouncementGroup from '../../models/video-announcement-group.ts';
import type { Emergency } from '../emergency/records.ts';
import type CacheService from './index.ts';
import type PlatformService from '../platform/index.ts';

interface Loaders {
  fetchAnnouncementGroups: () => Promise<AnnouncementGroup[]>;
  fetchAuthenticatedUser: () => Promise<void>;
  fetchOrganisation: () => Promise<void>;
  fetchRoomGroups: () => Promise<RoomGroup[]>;
  fetchRooms: () => Promise<Room[]>;
  fetchVideoAnnouncementGroups: () => Promise<VideoAnnouncementGroup[]>;
}

/**
 * The model of the signed-in screens: it refreshes the organisation's lists. When a refresh fails, the old list stays.
 */
export default class HomeModel {
  @tracked announcementsTab?: string;
  onClearTabParam?: () => void;
  /** The emergency that the user has opened, to send texts to its displays. */
  @tracked emergency?: Emergency;

  constructor(
    readonly cache: CacheService,
    private platform: PlatformService,
    private loaders: Loaders,
  ) {
    cache.isLoadingRooms = true;
    this.showShortcuts();
  }

  async fetchData() {
    await Promise.all([
      this.refreshAnnouncementGroups(),
      this.refreshAuthenticatedUser(),
      this.refreshRoomGroups(),
      this.refreshRooms(),
      this.refreshVideoAnnouncementGroups(),
    ]);
  }

  refreshAnnouncementGroups = async () => {
    const groups = await this.load(this.loaders.fetchAnnouncementGroups, this.refreshAnnouncementGroups);
    if (groups) this.cache.announcementGroups = groups;
  };

  refreshVideoAnnouncementGroups = async () => {
    const groups = await this.load(this.loaders.fetchVideoAnnouncementGroups, this.refreshVideoAnnouncementGroups);
    if (groups) this.cache.videoAnnouncementGroups = groups;
  };

  refreshRoomGroups = async () => {
    const groups = await this.load(this.loaders.fetchRoomGroups, this.refreshRoomGroups);
    if (groups) this.cache.roomGroups = groups;
  };

  refreshRooms = async () => {
    const rooms = await this.load(this.loaders.fetchRooms, this.refreshRooms);
    if (rooms) this.setRooms(rooms);
    this.cache.isLoadingRooms = false;
  };

  refreshAuthenticatedUser = () => this.loaders.fetchAuthenticatedUser().catch(() => {});

  refreshOrganisation = () => this.loaders.fetchOrganisation().catch(() => {});

  setRooms(rooms: Room[]) {
    this.cache.rooms = rooms;
    this.showShortcuts();
  }

  private showShortcuts() {
    this.platform.setRoomShortcuts(this.cache.favouriteRooms);
  }

  /**
   * Returns the list that `fetch` loads, or null when this fails. After a failure, `refresh` runs again by itself,
   * until it succeeds or the user signs out.
   */
  private async load<List>(fetch: () => Promise<List>, refresh: () => Promise<void>) {
    const list = await fetch().catch(() => null);
    const { network, session } = this.cache;
    network.retries.report(refresh, list !== null || !session.isAuthenticated);
    return list;
  }
}
