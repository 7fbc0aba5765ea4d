import { next } from '@ember/runloop';
import { service } from '@ember/service';
import { AuthenticatedRoute } from '../lib/bases/duru-route.ts';
import { firstScreen } from '../lib/util/firstScreen.ts';
import { atMost } from '../lib/util/inTime.ts';
import { oneAtATime } from '../lib/util/oneAtATime.ts';
import type AnnouncementGroup from '../models/announcement-group.ts';
import type RoomGroup from '../models/room-group.ts';
import type Room from '../models/room.ts';
import type VideoAnnouncementGroup from '../models/video-announcement-group.ts';
import type CacheService from '../services/cache/index.ts';
import type CurrentUserService from '../services/current-user/index.ts';
import type PlatformService from '../services/platform/index.ts';
import type StorageService from '../services/storage/index.ts';
import type StoreService from '../services/store/index.ts';
import type SyncService from '../services/sync/index.ts';
import Model from '../services/cache/home-model.ts';

/** After this time, the screen opens without the lists. They appear as soon as they are loaded. */
const TIMEOUT_MS = 5000;

/**
 * Loads the organisation's rooms and groups for the signed-in screens, and loads them again when the backend reports
 * changes.
 */
export default class Home extends AuthenticatedRoute<Model> {
  @service declare cache: CacheService;
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;
  @service declare storage: StorageService;
  @service declare store: StoreService;
  @service declare sync: SyncService;

  /**
   * The model of this route. It is kept here as soon as its lists begin to load, because the backend may report changes
   * before the framework gives the model to the route.
   */
  #model?: Model;
  #subscribed = false;

  async model() {
    this.subscribe();
    const model = (this.#model = new Model(this.cache, this.platform, {
      fetchAnnouncementGroups: this.fetchAnnouncementGroups,
      fetchAuthenticatedUser: this.fetchAuthenticatedUser,
      fetchOrganisation: this.fetchOrganisation,
      fetchRoomGroups: this.fetchRoomGroups,
      fetchRooms: this.fetchRooms,
      fetchVideoAnnouncementGroups: this.fetchVideoAnnouncementGroups,
    }));
    // If this device has stored the rooms, show these first, and load the new lists after the first screen: an answer
    // with thousands of rooms would freeze the page for a moment.
    if (this.cache.rooms.length > 0) void firstScreen.then(() => model.fetchData());
    else await atMost(model.fetchData(), TIMEOUT_MS);
    return model;
  }

  fetchAnnouncementGroups = () =>
    this.load('announcement groups', () => this.groups<AnnouncementGroup>('announcement-group'));

  fetchVideoAnnouncementGroups = () =>
    this.load('video announcement groups', () => this.groups<VideoAnnouncementGroup>('video-announcement-group'));

  fetchRoomGroups = () => this.load('room groups', () => this.query<RoomGroup>('room-group'));

  fetchRooms = () =>
    this.load('rooms', async () => {
      const rooms = await this.query<Room>('room', { per_page: 10_000 });
      this.forgetStaleRoomCodeToken(rooms);
      return rooms;
    });

  fetchAuthenticatedUser = () => this.load('authenticated user', () => this.currentUser.refreshAuthenticatedUser());

  fetchOrganisation = () => this.load('organisation', () => this.currentUser.reloadOrganisation());

  private groups<Group>(type: string) {
    return this.currentUser.isGuest ? Promise.resolve<Group[]>([]) : this.query<Group>(type);
  }

  private async query<Record>(type: string, options: object = {}) {
    return (await this.store.find<Record>(type, options)).records;
  }

  /**
   * Loads a list or a record for the signed-in user. Fails if this user isn't signed in any more when the answer comes.
   */
  private async load<Result>(what: string, fetch: () => Promise<Result>) {
    const isSameParty = this.currentUser.watchParty();
    try {
      const result = await fetch();
      if (!isSameParty()) throw new Error('somebody else is signed in now');
      return result;
    } catch (error) {
      this.logger.warn(`failed to reload ${what}`, { error });
      throw error;
    }
  }

  /** Deletes the token that opens a room without its code, unless that room is still the user's default room. */
  private forgetStaleRoomCodeToken(rooms: Room[]) {
    const token = this.storage.read('room_code_token_info');
    if (!token || rooms.find((room) => room.default)?.id === token.room_id) return;
    void this.storage.write('room_code_token_info', undefined);
  }

  private subscribe() {
    if (this.#subscribed) return;
    this.#subscribed = true;
    // Messages that come while a list is being refreshed lead to only one more refresh. After an import of a hundred
    // rooms, the backend sends a hundred of these messages to every client of the school.
    const refresh = (list: 'AnnouncementGroups' | 'RoomGroups' | 'Rooms' | 'VideoAnnouncementGroups') =>
      oneAtATime(async () => this.#model?.[`refresh${list}`]());
    next(() => {
      this.sync.on('sync_announcement_groups', refresh('AnnouncementGroups'));
      this.sync.on('sync_room_groups', refresh('RoomGroups'));
      this.sync.on('sync_rooms', refresh('Rooms'));
      this.sync.on('sync_video_announcement_groups', refresh('VideoAnnouncementGroups'));
    });
  }
}
