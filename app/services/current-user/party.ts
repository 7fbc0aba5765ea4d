import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import type CacheService from '../cache/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import FeatureSwitches from './switches.ts';

/** Whether an `owner` is a user. Guests share their codes, so what is a guest's may be seen by several people. */
export const isUser = (owner: string) => owner.includes(' user:');

/** The signed-in user or guest, and their rights. */
export default class Party extends FeatureSwitches {
  @service declare cache: CacheService;
  @service declare platform: PlatformService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;

  /** The id that the backend has given to this client. */
  @tracked clientId?: string;

  get user() {
    return this.session.read('authenticated')?.user ?? null;
  }

  get guest() {
    return this.session.read('authenticated')?.guest ?? null;
  }

  get isGuest() {
    return this.guest !== null;
  }

  /** Nobody is both at once. */
  private get person() {
    return this.guest ?? this.user;
  }

  get id() {
    return this.person?.id ?? '';
  }

  /** The same as `id`, but undefined while nobody is signed in. */
  get userId() {
    return this.person?.id;
  }

  /**
   * Identifies the signed-in user or guest, for example `guest:12`. The id alone isn't enough, because a user and a
   * guest may have the same id.
   */
  get partyKey() {
    return this.id ? `${this.userType}:${this.id}` : null;
  }

  /**
   * Returns a function that tells whether the same user or guest is still signed in. What was begun for one of them must
   * not go on for the next.
   */
  watchParty() {
    const { partyKey } = this;
    return () => this.partyKey === partyKey;
  }

  /**
   * The client marks data on this device with this text, so that only the same user or guest gets them back. The text
   * also names the backend, because users of different backends may have the same id.
   */
  get owner() {
    return this.partyKey && `${this.platform.backend} ${this.partyKey}`;
  }

  get name() {
    return this.person?.name || 'Guest';
  }

  get userType() {
    return this.isGuest ? 'guest' : 'user';
  }

  /** The id by which boxes know this user or guest. */
  get boxUserId() {
    return this.guest ? this.guest.code : this.user?.email;
  }

  get isPresenter() {
    return Boolean(this.person?.is_presenter);
  }

  get isAdmin() {
    return !this.isGuest && Boolean(this.user?.is_admin);
  }

  get isEmergencyAuthorised() {
    return !this.isGuest && Boolean(this.user?.is_emergency_authorised);
  }

  get isAnnouncer() {
    return !this.isGuest && Boolean(this.user?.is_announcer);
  }

  get isTechnician() {
    return !this.isGuest && Boolean(this.user?.is_technician);
  }

  get isInternalUser() {
    return this.user?.is_internal ?? false;
  }

  get isBoxSetupUser() {
    return this.guest?.is_box_setup_user ?? false;
  }

  get isClassroomStreamViewer() {
    return Boolean(this.user?.classroom_stream_viewer);
  }

  get needsEula() {
    return !this.person?.eula;
  }

  get canSeeMultipleRooms() {
    return !this.isGuest || !this.session.read('identity')?.room_id;
  }

  get canInviteGuests() {
    return this.isPresenter && !this.isGuest && (this.enablePresenterGuestCreation || this.isAdmin);
  }

  get hasTechnicalSupport() {
    return (this.isPresenter && !this.isGuest && this.enableTechnicalSupport) || this.isAdmin;
  }

  get hasShareCamera() {
    const { canShareCamera } = this.platform;
    return (
      this.enableShareCamera && canShareCamera && this.socket.hasStreamSourceFeature && 'mediaDevices' in navigator
    );
  }

  /** A single window is always sent over WebRTC, which the oldest boxes don't know. */
  get hasShareWindow() {
    return this.platform.isDesktopShell && this.enableShareWindow && this.socket.hasWebRTCFeature;
  }

  get hasMemberRoomGroups() {
    return this.memberRoomGroupIds.length > 0;
  }

  get hasOrgWideMembership() {
    return this.user?.has_org_wide_membership ?? false;
  }

  get memberRoomGroupIds() {
    return (this.user?.member_room_group_ids ?? []).map(({ id }) => String(id));
  }

  get currentLocationId() {
    const here = this.user?.current_locations?.find(({ client_id }) => String(client_id) === this.clientId);
    return here ? String(here.id) : '';
  }

  get preferredRoomGroupIds() {
    return this.currentLocationId ? [this.currentLocationId] : this.memberRoomGroupIds;
  }

  get enableDefaultRooms() {
    return !this.isGuest && this.featureEnabled('enable_default_rooms', false);
  }

  get defaultRoom() {
    // Most users have no default room. Don't ask each of thousands of rooms then.
    return this.defaultRoomId === null ? null : (this.cache.defaultRoom ?? null);
  }

  get defaultRoomId() {
    return this.enableDefaultRooms ? (this.user?.default_room_id?.toString() ?? null) : null;
  }

  /**
   * The id of the room that the client enters by itself. After a sign-in on a computer that was last in another room, it
   * enters none: this may be a classroom's computer, and the user would show their screen to another class. After a
   * reload, this still holds until the user has entered a room.
   */
  get roomToEnter() {
    const { count, room_id } = this.storage.consecutiveRoomJoinCount;
    // A sign-out has set the count to zero, and a visit to any room raises it.
    return count === 0 && room_id !== null && room_id !== this.defaultRoomId ? null : this.defaultRoomId;
  }

  get guestRoomId() {
    return this.guest?.room_id?.toString() ?? null;
  }

  get enableSyncServiceConnection() {
    return this.enableDeviceAlerts && Boolean((this.user ?? this.guest)?.connect_to_sync_client_service);
  }

  get canUseDeviceAlerts() {
    return this.enableSyncServiceConnection && this.platform.supportsDeviceAlerts;
  }

  /** The headers that prove to the backend who is signed in. They are empty while nobody is signed in. */
  get authHeaders(): Record<string, string> {
    const { user, guest } = this;
    if (!this.session.isAuthenticated) return {};
    if (guest) return { 'X-Guest-Code': guest.code, 'X-Guest-Token': guest.authentication_token };
    return user ? { 'X-User-Email': user.email, 'X-User-Token': user.auth_token } : {};
  }

  hasIntegration(name: string) {
    return (this.session.read('organisation')?.integrations ?? '').split(',').includes(name);
  }

  get hasClickview() {
    return this.hasIntegration('clickview');
  }
}
