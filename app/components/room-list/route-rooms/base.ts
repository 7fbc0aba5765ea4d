import { registerDestructor } from '@ember/destroyable';
import { action } from '@ember/object';
import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import type Room from '../../../models/room.ts';
import type Combining from './combining.ts';
import type { LocationFilterValue } from './location-filter/index.gts';

export interface RoomsSignature {
  Args: {
    combining: Combining;
    filter: Filter;
    refreshAuthenticatedUser: () => Promise<void>;
    refreshOrganisation: () => Promise<void>;
    refreshRooms: () => Promise<void>;
    refreshRoomGroups: () => Promise<void>;
  };
}

const FIRST_NEARBY_MS = 1000;
const NEARBY_EVERY_MS = 3000;

/** Holds the text of the user's search, and the user's choice in the filter for locations. */
export class Filter {
  @tracked query = '';
  @tracked location: LocationFilterValue = 'current';
}

/** The base of both layouts of the room list. */
export default class RoomsLayout extends DuruComponent<RoomsSignature> {
  @tracked refreshing = false;
  @tracked nearbyRoomsToDisplay: Room[] = [];

  constructor(owner: Owner, args: RoomsSignature['Args']) {
    super(owner, args);
    if (this.nearbyRoomsEnabled) this.followNearbyRooms();
    void this.emergency.refreshEmergencies();
  }

  get combining() {
    return this.args.combining;
  }

  // Favourites

  get defaultRoom() {
    return this.currentUser.defaultRoom;
  }

  get listedFavourites() {
    return this.cache.favouriteRooms.filter(this.includeRoomInFavourites);
  }

  /** The default room has a tile of its own, so the favourites leave it out. */
  includeRoomInFavourites = (room: Room) => !(room.default && this.currentUser.enableDefaultRooms);

  // Nearby rooms

  get nearbyRoomsEnabled() {
    return this.bluetooth.isSupported && this.storage.bluetoothEnabled && this.currentUser.enableBluetooth;
  }

  get nearbyRoomsPermissionsError() {
    return !this.bluetooth.bluetoothAvailable;
  }

  get nearbyRooms() {
    const heard = this.bluetooth.nearbyBeacons.flatMap(
      ({ shortId }) => this.cache.rooms.find((room) => room.short === shortId) ?? [],
    );
    return heard.sort((a, b) => a.name.localeCompare(b.name));
  }

  get roomsQuery() {
    return this.args.filter.query;
  }

  // Locations

  get locationFilter() {
    return this.args.filter.location;
  }

  get shouldShowLocationFilter() {
    const { enableLocationBasedManagementClient, preferredRoomGroupIds } = this.currentUser;
    return enableLocationBasedManagementClient && preferredRoomGroupIds.length > 0;
  }

  get effectiveLocationFilter() {
    return this.shouldShowLocationFilter ? this.locationFilter : 'all';
  }

  get preferredLocationRootIds() {
    return new Set(this.currentUser.preferredRoomGroupIds.map(this.rootIdForRoomGroupId));
  }

  get filteredTopLevelRoomGroups() {
    // A guest with the code for one room gets only this room, but all groups. Show the room without them.
    if (this.currentUser.guestRoomId) return [];
    const groups = this.cache.topLevelRoomGroups;
    if (!this.shouldShowLocationFilter) return groups;
    const roots = this.preferredLocationRootIds;
    const preferred = groups.filter(({ id }) => roots.has(id ?? ''));
    if (this.locationFilter === 'current') return preferred;
    return [...preferred, ...groups.filter((group) => !preferred.includes(group))];
  }

  get showOtherRooms() {
    return this.effectiveLocationFilter === 'all';
  }

  get locationFilterPrimaryLabel() {
    if (this.currentUser.currentLocationId) return this.t('route_rooms_location_filter.current_location');
    const numLocations = this.preferredLocationRootIds.size;
    return this.t('route_rooms_location_filter.suggested_locations_icu', { numLocations });
  }

  rootIdForRoomGroupId = (groupId: string) =>
    this.cache.roomGroups.find(({ id }) => id === groupId)?.root_id || groupId;

  // Actions of the user

  @action
  handleJoinRoom(room: Room) {
    this.router.transitionTo('home.rooms.room', room.id);
  }

  @action
  handleSearch() {}

  @action
  handleSearchClear() {
    this.args.filter.query = '';
    this.handleSearch();
  }

  @action
  handleLocationFilterChange(value: LocationFilterValue) {
    this.args.filter.location = value;
  }

  @action
  async refresh() {
    const { refreshAuthenticatedUser, refreshOrganisation, refreshRooms, refreshRoomGroups } = this.args;
    this.refreshing = true;
    await Promise.all([refreshAuthenticatedUser(), refreshOrganisation(), refreshRooms(), refreshRoomGroups()]);
    this.refreshing = false;
  }

  private followNearbyRooms() {
    const copy = () => (this.nearbyRoomsToDisplay = this.nearbyRooms);
    this.bluetooth.scanFor(this);
    const first = window.setTimeout(copy, FIRST_NEARBY_MS);
    const interval = window.setInterval(copy, NEARBY_EVERY_MS);
    registerDestructor(this, () => {
      window.clearTimeout(first);
      window.clearInterval(interval);
    });
  }
}
