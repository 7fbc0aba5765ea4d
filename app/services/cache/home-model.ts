import { tracked } from '@glimmer/tracking';
import type AnnouncementGroup from '../../models/announcement-group.ts';
import type RoomGroup from '../../models/room-group.ts';
import type Room from '../../models/room.ts';
import type VideoAnnouncementGroup from '../../models/video-announcement-group.ts';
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

/** The organisation's lists, and how to refresh them. A refresh that fails leaves what is known. */
export default class HomeModel {
  @tracked announcementsTab?: string;

  constructor(
    readonly cache: CacheService,
    private platform: PlatformService,
    private loaders: Loaders,
  ) {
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

  refreshAnnouncementGroups = () =>
    this.refresh(this.loaders.fetchAnnouncementGroups, (groups) => (this.cache.announcementGroups = groups));

  refreshVideoAnnouncementGroups = () =>
    this.refresh(this.loaders.fetchVideoAnnouncementGroups, (groups) => (this.cache.videoAnnouncementGroups = groups));

  refreshRoomGroups = () => this.refresh(this.loaders.fetchRoomGroups, (groups) => (this.cache.roomGroups = groups));

  refreshRooms = async () => {
    this.cache.isLoadingRooms = true;
    await this.refresh(this.loaders.fetchRooms, (rooms) => this.setRooms(rooms));
    this.cache.isLoadingRooms = false;
  };

  refreshAuthenticatedUser = () => this.refresh(this.loaders.fetchAuthenticatedUser);

  refreshOrganisation = () => this.refresh(this.loaders.fetchOrganisation);

  setRooms(rooms: Room[]) {
    this.cache.rooms = rooms;
    this.showShortcuts();
  }

  private showShortcuts() {
    this.platform.setRoomShortcuts(this.cache.favouriteRooms);
  }

  /** The loader has logged its failure. */
  private async refresh<Result>(load: () => Promise<Result>, keep?: (result: Result) => void) {
    const loaded = await load().then(
      (result) => ({ result }),
      () => null,
    );
    if (loaded) keep?.(loaded.result);
  }
}
