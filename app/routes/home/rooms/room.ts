import type Controller from '@ember/controller';
import { action } from '@ember/object';
import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { cancel, later, next, type Timer } from '@ember/runloop';
import { service } from '@ember/service';
import { NotFoundError } from '@warp-drive/legacy/adapter/error';
import { AuthenticatedRoute } from '../../../lib/bases/duru-route.ts';
import { WidgetTypes } from '../../../lib/enums/index.ts';
import Logger from '../../../lib/logger/index.ts';
import { sleep } from '../../../lib/util/sleep.ts';
import type Room from '../../../models/room.ts';
import type AppletService from '../../../services/applet/index.ts';
import type BusyService from '../../../services/busy/index.ts';
import type CacheService from '../../../services/cache/index.ts';
import type CloudService from '../../../services/cloud/index.ts';
import type CurrentUserService from '../../../services/current-user/index.ts';
import type EmergencyService from '../../../services/emergency/index.ts';
import type NotificationsService from '../../../services/notifications/index.ts';
import type PlatformService from '../../../services/platform/index.ts';
import type PlayContentService from '../../../services/play-content/index.ts';
import type { RoomCodeAnswer } from '../../../services/socket/index.ts';
import type SocketService from '../../../services/socket/index.ts';
import { LONG_ABSENCE_MS } from '../../../services/socket/link.ts';
import Visit from '../../../services/socket/visit.ts';
import type StoreService from '../../../services/store/index.ts';
import type StreamService from '../../../services/stream/index.ts';
import type UsbService from '../../../services/usb/index.ts';

const ROOM = 'home.rooms.room';
const STEP_MS = 500;
/** Whoever opens their laptop still has to unlock it before they read in which room it is. */
const WHEREABOUTS_MS = 60_000;
/** Most links that drop are back by then. */
const SHORT_LOSS_MS = 15_000;
/** The whiteboard stays open when the link to the room is lost, because drawing works without the link. */
const WHITEBOARD = `${ROOM}.whiteboard`;
const TOOLBAR = `${ROOM}.stream-toolbar`;
/** These screens stay open when the user loses control of the displays. */
const INDEPENDENT_SCREENS = [WHITEBOARD, `${ROOM}.applets`];

/** Connects to the room, reacts to what its box reports, and ends everything when the user leaves. */
export default class RoomDesktop extends AuthenticatedRoute<Visit> {
  @service declare applet: AppletService;
  @service declare busy: BusyService;
  @service declare cache: CacheService;
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare emergency: EmergencyService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare playContent: PlayContentService;
  @service declare router: RouterService;
  @service declare socket: SocketService;
  @service declare store: StoreService;
  @service declare stream: StreamService;
  @service declare usb: UsbService;

  /**
   * The user's visit to the open room: the room, and the questions that the user is asked there. Null while no room is
   * open.
   */
  visit: Visit | null = null;
  /**
   * True when the box has refused the stored room code. During this visit, don't try it again before the box has let
   * the user in.
   */
  roomCodeChecked = false;
  storedRoomCode = '';
  /** Runs while the toolbar of a share waits for a lost link. */
  #waiting?: Timer;

  get wantsConnected() {
    return this.visit !== null;
  }

  /**
   * Only finds the room. `setupController` connects to it later, because the user may go elsewhere while this method
   * still waits for an answer.
   */
  async model({ room_id }: { room_id: string }) {
    // Look into the user's own list: the store may still hold rooms of the last user.
    const room = this.cache.rooms.find(({ id }) => id === room_id);
    // A known room appears at once. The link loads it again before it connects.
    return new Visit(room ?? (await this.store.findRecord<Room>('room', room_id, { reload: true })));
  }

  setupController(controller: Controller, visit: Visit, transition: Transition) {
    super.setupController(controller, visit, transition);
    const { room } = visit;
    const { platform, socket } = this;
    this.visit = visit;
    platform.markActiveOnDisk(true);
    Logger.addContext('currentRoom', this.cache.serialize(room));
    socket.enter(room);
    void this.cloud.sendEvent('join_room');
    void this.currentUser.joinedRoom(room.id ?? '');
    this.subscribe('on');
    this.storedRoomCode = this.session.read('room_codes')?.[room.id ?? ''] ?? '';
    socket.connect();
  }

  /** The clocks, stopwatches and applets that this client shows on the displays. They end when the user leaves. */
  get myNonTimerWidgetDisplays() {
    return this.socket.widgetDisplays.filter(
      (display) => this.socket.displayBelongsToMe(display) && display.data.widget_config?.type !== WidgetTypes.TIMER,
    );
  }

  /** Asks the user before they go to the list of rooms while a clock of theirs runs. */
  @action
  willTransition(transition: Transition) {
    const { emergency, socket, visit } = this;
    const losesClock = transition.to?.name === 'home.rooms.index' && this.myNonTimerWidgetDisplays.length > 0;
    // An alarm leads to the list, too, and never waits for an answer.
    const isAlarm = socket.emergency || emergency.activeUnacknowledgedDeviceAlert;
    // After a yes, the stopped transition begins again, while it is still set.
    if (!losesClock || isAlarm || !visit || visit.isKicked || visit.leavingTransition) return;
    visit.leavingTransition = transition;
    transition.abort();
  }

  /** Ends the visit. Unlike `deactivate`, this also runs when the user goes straight into another room. */
  resetController() {
    const { socket } = this;
    if (this.usb.isAvailable) {
      this.usb.disconnect().catch((error: unknown) => this.logger.warn('failed to disconnect USB', { error }));
    }
    this.subscribe('off');
    socket.roomCode = null;
    this.roomCodeChecked = false;
    socket.videoFiles = {};
    if (!this.playContent.holdsFiles) void this.platform.cleanLocalVideoFiles();
    this.currentUser.clearObjectUrls('poll_screenshot');
    this.stream.stopSharing();
    this.visit = null;
    cancel(this.#waiting);
    socket.disconnect();
    // Send this event before `socket.room` is cleared: it tells the backend which room the user has left.
    void this.cloud.sendEvent('leave_room');
    socket.room = null;
    socket.roomNeedsReload = false;
    this.applet.leaveRoom();
    this.platform.markActiveOnDisk(false);
  }

  /** A screen of the room that can't be loaded leaves the user in the room, where the share goes on. */
  @action
  error(error: unknown, { to }: Transition) {
    const isDefault = to?.find(({ name }) => name === ROOM)?.params?.room_id === this.currentUser.defaultRoomId;
    if (!this.visit && isDefault && error instanceof NotFoundError) {
      // The client enters this room by itself, so its end must not keep the user from the others.
      this.router.transitionTo('home.rooms');
      return false;
    }
    if (!this.visit || !to?.name.startsWith(`${ROOM}.`)) return true;
    this.logger.warn('a screen of the room could not be opened', { error });
    this.notifications.showWarning(this.intl.t('routes_error.error_notification'));
    return false;
  }

  sendConfig = () => {
    next(() => {
      if (!this.socket.isConnected) return;
      this.socket
        .setConfig({ ...this.session.read('config'), stream: this.platform.streamType })
        .catch((error: unknown) => this.logger.warn('the box did not accept the configuration', { error }));
    });
  };

  handleSocketStatusChanged = () => {
    const { visit } = this;
    if (!visit) return;
    if (this.socket.isConnected) {
      cancel(this.#waiting);
      visit.isInside = true;
      visit.isKicked = false;
      this.roomCodeChecked = false;
      this.sayWhere();
      // The box has accepted the code. If it refuses the same code later, the room has got a new one, so don't warn the
      // user of a wrong code then.
      visit.isRoomCodeTyped = false;
      this.sendConfig();
    } else if (visit.isInside) {
      visit.isInside = false;
      // If the box has sent the user out of the room, `handleKicked` opens the list of rooms. Don't open the room's
      // first screen then.
      if (!visit.isKicked) next(this.handleDrop);
    }
    if (!this.socket.isConnecting) visit.needRoomCode = false;
  };

  /**
   * After a long absence, the user may sit in another room, for the next lesson. They would share their screen to the
   * wrong class.
   */
  private sayWhere() {
    const { intl, notifications, socket } = this;
    const isLong = Date.now() - socket.heardAt > LONG_ABSENCE_MS;
    socket.heardAt = Date.now();
    if (!isLong) return;
    const text = intl.t('routes_home_rooms.back_in_room_notification_icu', { room: socket.roomName });
    notifications.show('information', text, [], { duration: WHEREABOUTS_MS });
  }

  handleNeedRoomCode = (answer: RoomCodeAnswer, hasTokenSupport: boolean) => {
    const { socket, visit } = this;
    if (!visit) return;
    visit.hasRoomCodeTokenSupport = hasTokenSupport;
    visit.roomCodeDeferred = answer;
    // The client already asks the user for the room's code. The link was lost while the user typed, so the box has
    // asked a second time.
    if (visit.needRoomCode) return;
    visit.needRoomCode = true;
    if (socket.roomCode && visit.isRoomCodeTyped) {
      visit.isRoomCodeTyped = false;
      this.notifications.showWarning(this.intl.t('routes_home_rooms.wrong_room_code_error_notification'));
    } else if (socket.roomCode) {
      socket.roomCode = null;
      this.roomCodeChecked = true;
    } else if (this.storedRoomCode && !this.roomCodeChecked) {
      visit.needRoomCode = false;
      socket.roomCode = this.storedRoomCode;
      visit.answerRoomCode();
    }
    if (visit.needRoomCode) this.showDoor();
  };

  /**
   * A share goes on while the link is lost for a moment. Its toolbar then stays open, because in the applications, the
   * room's screen would cover what the user shows. Only that screen says that the link is lost, so it opens later.
   */
  private handleDrop = () => {
    const { router, socket, stream } = this;
    if (!stream.streamer || router.currentRouteName !== TOOLBAR) return this.showDoor();
    cancel(this.#waiting);
    this.#waiting = later(() => router.currentRouteName === TOOLBAR && this.showDoor(), SHORT_LOSS_MS);
    stream.streamer.onStop(() =>
      next(() => {
        // While the box lists the share, the toolbar itself waits for the end. Otherwise, a new share may have begun.
        if (router.currentRouteName === TOOLBAR && !socket.myDisplay) this.handleDrop();
      }),
    );
  };

  /**
   * Opens the room's first screen, the only one that shows why the user isn't connected to the room. A user on the
   * whiteboard stays there, and can go on drawing.
   */
  private showDoor = () => {
    if (this.router.currentRouteName !== WHITEBOARD && !this.isAnnouncing) this.returnToRoom();
  };

  /** A live announcement needs nothing of this room, and would end in the whole school if its screen closed. */
  private get isAnnouncing() {
    return this.busy.with('announcement');
  }

  handleRoomCodeChanged = (code: string | null) => {
    const id = this.socket.room?.id;
    if (code && id) this.session.write('room_codes', { ...this.session.read('room_codes'), [id]: code });
  };

  handleEmergency = (emergency: unknown) => {
    if (!emergency) return;
    this.emergency.clearRoom();
    this.returnToRoom();
  };

  handleStopStream = () => this.stream.stopSharing();

  /** The box has sent the user out of the room, and maybe into another one. */
  handleKicked = async (record?: { room_id?: string | number | null } | null) => {
    const { router, socket, visit } = this;
    if (!visit) return;
    visit.isKicked = true;
    await sleep(STEP_MS);
    if (this.visit !== visit) return;
    router.transitionTo('home.rooms').data.isUninvited = true;
    if (!record?.room_id) return;
    const nextRoomId = String(record.room_id);
    socket.setGracefulRoomId(nextRoomId);
    await sleep(STEP_MS);
    router.transitionTo(ROOM, nextRoomId).data.isUninvited = true;
  };

  /** Opens the answers. The user may have asked the question on another device, while this one shares its screen. */
  handleMyPollStarted = () => {
    const { platform, router, socket } = this;
    if (platform.isMobile || router.currentRouteName !== `${ROOM}.index`) return;
    // The user steers the lesson from the other device, and nobody would let this share go on.
    if (document.hidden && socket.isSharingScreen && !socket.frozen) return;
    const kind = socket.instantPoll?.template_id ? 'polling' : 'assessment';
    if (socket.frozen || platform.canPauseShare) {
      platform.goToStudentFeedback(kind).catch((error: unknown) => this.logger.warn('no answers open', { error }));
    } else router.transitionTo(`${ROOM}.student-${kind}`);
  };

  handleLostControl = () => {
    if (!INDEPENDENT_SCREENS.includes(this.router.currentRouteName ?? '') && !this.isAnnouncing) this.returnToRoom();
  };

  /**
   * Returns to the room's first screen. This does nothing outside of rooms, because the transition needs the current
   * room's id.
   */
  private returnToRoom = () => {
    const { currentRouteName } = this.router;
    const isElsewhere = currentRouteName?.startsWith(`${ROOM}.`) && currentRouteName !== `${ROOM}.index`;
    if (this.wantsConnected && isElsewhere) this.router.transitionTo(ROOM).data.isUninvited = true;
  };

  private subscribe(change: 'on' | 'off') {
    const { platform, socket } = this;
    platform[change]('set_config', this.sendConfig);
    socket[change]('emergency', this.handleEmergency);
    socket[change]('status_changed', this.handleSocketStatusChanged);
    socket[change]('stop_stream', this.handleStopStream);
    socket[change]('need_room_code', this.handleNeedRoomCode);
    socket[change]('room_code', this.handleRoomCodeChanged);
    socket[change]('kicked', this.handleKicked);
    socket[change]('my_poll_started', this.handleMyPollStarted);
    socket[change]('lost_control', this.handleLostControl);
  }
}
