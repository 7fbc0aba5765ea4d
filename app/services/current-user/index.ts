import { addObserver, removeObserver } from '@ember/object/observers';
import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { DefaultAnnouncementsConfig, DefaultLiveBroadcastConfig, DefaultVideoConfig } from '../../lib/enums/index.ts';
import { largeStore } from '../../lib/device-storage/large-store.ts';
import { oneAtATime } from '../../lib/util/oneAtATime.ts';
import { uuid } from '../../lib/util/uuid.ts';
import type AnalyticsService from '../analytics/index.ts';
import type AnnouncementsService from '../announcements/index.ts';
import type BluetoothService from '../bluetooth/index.ts';
import type CloudService from '../cloud/index.ts';
import type { ActivationProfile, BoxSetupProfile } from '../cloud/operations/box-setup.ts';
import { isUnauthorized } from '../cloud/failure.ts';
import type CryptoService from '../crypto/index.ts';
import type IntlService from '../intl/index.ts';
import type LogBackupService from '../log-backup/index.ts';
import type MessagesService from '../messages/index.ts';
import type NetworkService from '../network/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlayContentService from '../play-content/index.ts';
import type { VideoConfiguration } from '../session/data.ts';
import type SyncService from '../sync/index.ts';
import type TabLockService from '../tab-lock/index.ts';
import type VersionCheckService from '../version-check/index.ts';
import type VersionRedirectService from '../version-redirect/index.ts';
import BoardData from './boards.ts';
import { forgetPerson, forgetSavedLogin } from './forgetting.ts';
import IdentityCheck from './identity.ts';
import { contextObserver } from './lifecycle.ts';
import { maySetUp } from './may-set-up.ts';
import { invalidateOrganisation, organisationObserver, reloadOrganisation } from './organisation.ts';
import Party from './party.ts';
import Pictures, { type PictureType } from './pictures.ts';
import Registration from './registration.ts';
import { withinLimit } from './video-config.ts';

/**
 * An unfinished sign-in through an identity provider. The ids of the school district and of the sign-in are set only
 * for users who must first choose a school of their district.
 */
interface IdpLoginData {
  districtId: string | null;
  partialId: string | null;
}

/**
 * Returns a promise that has already failed. Callers who want the client's id before its registration get this promise,
 * so that they don't wait.
 */
function notRegistered() {
  const clientId = Promise.reject<string | undefined>(new Error('the client is not registered yet'));
  clientId.catch(() => {});
  return clientId;
}

/** Knows the signed-in user or guest, their rights, and the settings of the selected organisation. */
export default class CurrentUserService extends Party {
  @service declare analytics: AnalyticsService;
  @service declare announcements: AnnouncementsService;
  @service declare bluetooth: BluetoothService;
  @service declare cloud: CloudService;
  @service declare crypto: CryptoService;
  @service declare intl: IntlService;
  @service declare logBackup: LogBackupService;
  @service declare messages: MessagesService;
  @service declare network: NetworkService;
  @service declare notifications: NotificationsService;
  @service declare playContent: PlayContentService;
  @service declare router: RouterService;
  @service declare sync: SyncService;
  @service declare tabLock: TabLockService;
  @service declare versionCheck: VersionCheckService;
  @service declare versionRedirect: VersionRedirectService;

  /** A new id for each start of the client. Boxes know this client by it. */
  sessionId = uuid();

  /** Resolves when the registration after the sign-in has ended. Read `clientId` then: a later one may replace it. */
  clientIdPromise = notRegistered();

  @tracked defaultLogin: string | null = null;
  @tracked idpLoginData: IdpLoginData | null = null;
  @tracked onboardingSkipped = false;
  @tracked boxSetupProfiles: BoxSetupProfile[] = [];
  @tracked displayActivationProfiles: ActivationProfile[] = [];
  @tracked fetchedProfiles = false;

  /** The paths of the firmware files that this device has downloaded for new boxes, by the address of the download. */
  boxSetupFirmwarePaths = new Map<string, string>();

  /**
   * The picture of the last nudge, which is a short tip for presenters. If the same tip comes again, the client doesn't
   * fetch its picture again.
   */
  nudgeGif: { gif: string; id: string } | null = null;

  boardData = new BoardData();
  registration = new Registration(this);
  identityCheck = new IdentityCheck(this);

  #pictures = new Pictures(this.logger, (address) =>
    address.startsWith(this.cloud.thumbnailImageBaseUrl) ? this.authHeaders : {},
  );
  #lastParty: string | null = null;
  /** The user who has made the whiteboard drawings that are in memory. */
  #drawer: string | null = null;

  constructor(owner: Owner) {
    super(owner);
    /* eslint-disable ember/no-observers -- the session manager raises no event for a change of its data */
    addObserver(this.session, 'data.authenticated', this, this.partyObserver, false);
    addObserver(this.session, 'data.organisation', this, this.organisationObserver, false);
    /* eslint-enable ember/no-observers */
    registerDestructor(this, () => {
      removeObserver(this.session, 'data.authenticated', this, this.partyObserver, false);
      removeObserver(this.session, 'data.organisation', this, this.organisationObserver, false);
      this.registration.stop();
      this.identityCheck.stop();
    });
  }

  protected created() {
    this.network.on('network_change', this.handleNetworkChange);
    this.platform.on('resume', this.handleResume);
    this.platform.on('window_show', this.reloadOrganisation);
    this.sync.on('sync_organisations', oneAtATime(this.reloadOrganisation));
    this.sync.on('sync_user', oneAtATime(this.handleSyncUser));
    // Earlier versions of the client have left the whiteboard's drawings on the device.
    void largeStore.remove('duru_boards');
  }

  /**
   * Runs each time when the data about the signed-in person are written. It goes on only when another user or guest has
   * signed in, or when nobody is signed in any more.
   */
  partyObserver() {
    if (this.isDestroying || this.partyKey === this.#lastParty) return;
    this.#lastParty = this.partyKey;
    this.keepDrawings();
    void contextObserver(this);
  }

  /**
   * Deletes the whiteboard's drawings when another user signs in. When the same user signs in again after an expired
   * session, the drawings are still there, but not for guests, because all guests of a lesson have the same code.
   */
  private keepDrawings() {
    const { owner } = this;
    if (!owner) return;
    if (this.#drawer !== owner) this.boardData = new BoardData();
    this.#drawer = this.isGuest ? null : owner;
  }

  organisationObserver() {
    if (!this.isDestroying) organisationObserver(this);
  }

  // The organisation

  get combinedRoomBoxLimit() {
    return this.session.read('organisation')?.chain_box_limit ?? 10;
  }

  get asknicelyMinShareSeconds() {
    return this.session.read('organisation')?.asknicely_min_share_seconds ?? 60;
  }

  get announcementsConfig() {
    return this.session.read('organisation')?.announcements_config ?? DefaultAnnouncementsConfig;
  }

  get liveBroadcastConfig() {
    return this.session.read('organisation')?.live_broadcast_config ?? DefaultLiveBroadcastConfig;
  }

  /** The organisation's video settings, even those that this device can't fulfil. */
  get rawVideoConfig(): VideoConfiguration {
    return this.session.read('organisation')?.video_config ?? DefaultVideoConfig;
  }

  get videoConfig() {
    const { platform } = this.platform;
    const config = withinLimit(this.session.read('organisation')?.video_config);
    const method = platform === 'browser' ? undefined : config[`${platform}_native_streaming`]?.default;
    return withinLimit(config, this.platform.getStreamResolutionLimit(method));
  }

  reloadOrganisation = () => reloadOrganisation(this);

  invalidateOrganisation() {
    invalidateOrganisation(this);
  }

  // Who is signed in

  get identityIsValid() {
    return this.identityCheck.isValid;
  }

  /**
   * Tells whether the backend refuses the session of the signed-in user or guest. Without an answer, the session counts
   * as valid.
   */
  async isSessionRefused() {
    const { cloud, guest, user } = this;
    try {
      if (guest) await cloud.verifyGuest(guest.code, guest.authentication_token);
      else if (user) await cloud.verifyUser(user.email, user.auth_token);
      return false;
    } catch (error) {
      return isUnauthorized(error);
    }
  }

  checkIdentity() {
    return this.identityCheck.check();
  }

  handleResume = () => void this.checkIdentity();

  updateClientCache() {
    return this.registration.update();
  }

  handleNetworkChange = (reason: string) => void this.registration.refreshAfterNetworkChange(reason);

  /** Keeps the choice of a default room that the backend has accepted. */
  confirmDefaultRoom(default_room_id: string | null) {
    const authenticated = this.session.read('authenticated');
    if (!authenticated?.user) return;
    this.session.replaceAuthenticated({ ...authenticated, user: { ...authenticated.user, default_room_id } });
  }

  async refreshAuthenticatedUser(): Promise<void> {
    const { user } = this;
    if (!user) return;
    const isSameParty = this.watchParty();
    const { user: fresh } = await this.cloud.verifyUser(user.email, user.auth_token);
    if (!isSameParty()) return;
    this.logger.info('refreshing authenticated user');
    const wasPresenter = this.isPresenter;
    const couldSetUp = maySetUp(this);
    this.session.replaceAuthenticated({ ...this.session.read('authenticated'), user: fresh });
    // A box allows what the user was allowed to do when this client connected.
    if (this.isPresenter !== wasPresenter && this.socket.isConnected) this.socket.connectAgain();
    if (maySetUp(this) !== couldSetUp) void this.reloadProfiles();
    this.versionRedirect.setDesiredVersionFromUser(fresh);
  }

  handleSyncUser = async () => {
    try {
      await this.refreshAuthenticatedUser();
      await this.updateClientCache();
      await this.reloadOrganisation();
    } catch (error) {
      this.logger.warn('failed to load the changed user', { error });
    }
  };

  /** Loads what the user needs to set up boxes and displays. Until the answer comes, the last lists stay. */
  async reloadProfiles() {
    if (maySetUp(this)) await this.loadProfiles();
    else this.forgetProfiles();
  }

  private loadProfiles = async () => {
    const { fetchedProfiles: isRetry } = this;
    const isSameParty = this.watchParty();
    let isLoaded = false;
    try {
      const boxSetup = await this.cloud.getBoxSetupProfiles();
      if (!isSameParty()) return;
      this.boxSetupProfiles = boxSetup.profiles;
      const displayActivation = await this.cloud.getDisplayActivationProfiles();
      if (!isSameParty()) return;
      this.displayActivationProfiles = displayActivation.profiles;
      isLoaded = true;
    } catch (error) {
      if (!isSameParty()) return;
      this.logger.warn('failed to fetch box setup and display activation profiles', { error });
      // Warn only once that the profiles for setting up boxes and displays didn't load: the client keeps trying.
      if (!isRetry) this.notifications.showWarning(this.intl.t('route_box_setup_stage_profile.profiles_error_message'));
    }
    this.fetchedProfiles = true;
    this.network.retries.report(this.loadProfiles, isLoaded);
  };

  forgetProfiles() {
    this.fetchedProfiles = false;
    this.boxSetupProfiles = [];
    this.displayActivationProfiles = [];
  }

  forgetClientId() {
    this.clientId = undefined;
    this.clientIdPromise = notRegistered();
  }

  forgetSavedLogin() {
    return forgetSavedLogin(this);
  }

  /** Deletes what belongs to the user whose session has ended. `forgetting.ts` lists it. */
  forgetPerson({ hasSignedOut }: { hasSignedOut: boolean }) {
    return forgetPerson(this, hasSignedOut);
  }

  // Other helpers

  /** Returns this client's id at the backend, if it has one. Waits for a registration that is under way. */
  async registeredClientId() {
    await this.clientIdPromise.catch(() => {});
    return this.clientId;
  }

  getObjectUrl(type: PictureType, id: string, address: string) {
    return this.#pictures.get(type, id, address);
  }

  clearObjectUrls(type?: PictureType) {
    this.#pictures.clear(type);
  }

  joinedRoom(room_id: string) {
    const { count, dismissed_room_ids, room_id: last } = this.storage.consecutiveRoomJoinCount;
    return this.storage.write('consecutive_room_join_count', {
      _version: 1,
      count: last === room_id ? count + 1 : 1,
      dismissed_room_ids,
      room_id,
    });
  }
}
