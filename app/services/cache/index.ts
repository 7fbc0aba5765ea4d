import { notifyPropertyChange } from '@ember/object';
import { service } from '@ember/service';
import { cached, tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { whenIdle } from '../../lib/util/whenIdle.ts';
import type AnnouncementGroup from '../../models/announcement-group.ts';
import type RoomGroup from '../../models/room-group.ts';
import type Room from '../../models/room.ts';
import type VideoAnnouncementGroup from '../../models/video-announcement-group.ts';
import type NetworkService from '../network/index.ts';
import type { CachedLists } from '../session/data.ts';
import type SessionService from '../session/index.ts';
import type StoreService from '../store/index.ts';
import { compareRooms, searchGroups, searchRooms } from './search.ts';

interface Lists {
  rooms: Room[];
  roomGroups: RoomGroup[];
  announcementGroups: AnnouncementGroup[];
  videoAnnouncementGroups: VideoAnnouncementGroup[];
}

type Plain = Record<string, unknown> & { id?: string | null };
type Serializable = { serialize(options: { includeId: boolean }): unknown };

/** For each list of rooms or groups: the type of its records, and the name under which the device stores the list. */
const LISTS = {
  rooms: ['room', 'rooms'],
  roomGroups: ['room-group', 'room_groups'],
  announcementGroups: ['announcement-group', 'announcement_groups'],
  videoAnnouncementGroups: ['video-announcement-group', 'video_announcement_groups'],
} as const;

type ListName = keyof typeof LISTS;
const NAMES = Object.keys(LISTS) as ListName[];

const EMPTY: Lists = { rooms: [], roomGroups: [], announcementGroups: [], videoAnnouncementGroups: [] };

interface PersistOptions {
  cache?: CachedLists;
  /** The lists that have changed since they were last stored. If this is missing, all lists are stored. */
  changed?: readonly ListName[];
  notifyObservers?: boolean;
  reason?: string;
}

/** Keeps the organisation's rooms and groups in memory, and stores them on the device for the next start. */
export default class CacheService extends DuruService {
  @service declare network: NetworkService;
  @service declare session: SessionService;
  @service declare store: StoreService;

  @tracked private lists = EMPTY;
  @tracked private hasRooms = false;
  @tracked private hasRoomGroups = false;
  @tracked isLoadingRooms = false;

  get rooms() {
    return this.lists.rooms;
  }
  set rooms(rooms) {
    this.hasRooms = true;
    this.replace('rooms', rooms);
  }

  get roomGroups() {
    return this.lists.roomGroups;
  }
  set roomGroups(groups) {
    this.hasRoomGroups = true;
    this.replace('roomGroups', groups);
  }

  /** Tells whether the client knows the organisation's rooms. Otherwise, an empty list of rooms says nothing. */
  get knowsRooms() {
    return this.hasRooms || this.rooms.length > 0;
  }

  get knowsRoomGroups() {
    return this.hasRoomGroups || this.roomGroups.length > 0;
  }

  get announcementGroups() {
    return this.lists.announcementGroups;
  }
  set announcementGroups(groups) {
    this.replace('announcementGroups', groups);
  }

  get videoAnnouncementGroups() {
    return this.lists.videoAnnouncementGroups;
  }
  set videoAnnouncementGroups(groups) {
    this.replace('videoAnnouncementGroups', groups);
  }

  get awaitsRooms() {
    return this.isLoadingRooms && this.rooms.length === 0;
  }

  get defaultRoom() {
    return this.rooms.find((room) => room.default);
  }

  get favouriteRooms() {
    return this.rooms.filter((room) => room.favourite);
  }

  get hasOtherRooms() {
    return this.rooms.some((room) => !room.room_group_id);
  }

  /** All rooms, sorted for the list of rooms. The result is cached, because each open group in this list reads it. */
  @cached
  get sortedRooms() {
    return [...this.rooms].sort(compareRooms);
  }

  get topLevelRoomGroups() {
    return this.roomGroups.filter((group) => !group.parent_id);
  }

  @cached
  get roomGroupNames() {
    return new Map(this.roomGroups.map(({ id, name }) => [id, name]));
  }

  sortRooms = compareRooms;

  searchRooms(query: string) {
    const { groups, rooms } = this.searched;
    return searchRooms(rooms, groups, query).map(({ room }) => room);
  }

  searchAnnouncementGroups(query: string, kind: string) {
    return kind === 'text'
      ? searchGroups(this.announcementGroups, query)
      : searchGroups(this.videoAnnouncementGroups, query);
  }

  serialize(record: Serializable) {
    return record.serialize({ includeId: true }) as Plain;
  }

  /**
   * Stores the lists of rooms, of room groups, and of the groups for text announcements and for live announcements. The
   * lists of emergencies, which are in the same record, stay as they are.
   */
  persistToStorage({ cache, changed = NAMES, notifyObservers = false, reason }: PersistOptions = {}) {
    this.logger.debug('persisting caches to storage', { notifyObservers, reason });
    const target = cache ?? this.session.read('cache') ?? {};
    for (const name of NAMES) {
      const [, key] = LISTS[name];
      // Serialising thousands of rooms is slow, so a list that has not changed is left alone.
      if (changed.includes(name) || !target[key])
        target[key] = this.lists[name].map((record) => this.serialize(record));
    }
    this.session.write('cache', target);
    void this.dropIfRefused();
    if (notifyObservers) this.notifyObservers();
  }

  setCache(key: 'emergencies' | 'emergencyTypes', list: Plain[]) {
    this.logger.info('setCache received', { key, length: list.length });
    const cache = this.session.read('cache') ?? {};
    const oldCount = cache[key]?.length ?? 0;
    cache[key] = list;
    this.persistToStorage({ cache, changed: [], notifyObservers: true, reason: `setCache '${key}'` });
    this.logger.info('cache was set', { key, newCount: list.length, oldCount });
  }

  restoreFromStorage() {
    this.logger.debug('restoring caches from storage');
    const cache = this.session.read('cache') ?? {};
    const restored = NAMES.map((name): [ListName, unknown] => {
      const [type, key] = LISTS[name];
      return [name, this.store.restore(type, cache[key] ?? [])];
    });
    this.lists = Object.fromEntries(restored) as unknown as Lists;
    this.prepareSearch();
  }

  clear() {
    this.logger.debug('clearing cache');
    this.isLoadingRooms = false;
    this.hasRooms = false;
    this.hasRoomGroups = false;
    this.lists = EMPTY;
    this.session.write('cache', undefined);
    this.notifyObservers();
  }

  /** Plain copies of the rooms and groups. The search is much faster with them than with the records. */
  @cached
  private get searched() {
    return {
      groups: this.roomGroups.map(({ id, name }) => ({ id, name })),
      rooms: this.rooms.map((room) => {
        const { is_online, isRoomCombination, name, room_group_id } = room;
        return { is_online, isRoomCombination, name, room, room_group_id };
      }),
    };
  }

  private replace<Name extends ListName>(name: Name, list: Lists[Name]) {
    this.lists = { ...this.lists, [name]: list };
    this.persistToStorage({ changed: [name], reason: `set ${name}` });
    this.prepareSearch();
  }

  /**
   * The first search after a change has to copy all rooms, which takes long. So the client runs an empty search as soon
   * as the browser is idle.
   */
  private prepareSearch() {
    whenIdle(() => !this.isDestroying && this.searchRooms(''));
  }

  /**
   * Deletes the stored lists if the device couldn't store all of them. Those in memory stay: without them, the user could
   * neither see nor raise an emergency.
   */
  private async dropIfRefused() {
    const { lists } = this.session.store;
    if (await lists.lastWrite) return;
    this.logger.error('could not persist cache to session storage');
    lists.drop();
    if (!(await lists.lastWrite)) this.logger.error('failed to clear cache from session storage');
  }

  private notifyObservers() {
    notifyPropertyChange(this.session.data, 'cache');
    this.logger.debug('notified observers of cache change');
  }
}
