import type Owner from '@ember/owner';
import { action } from '@ember/object';
import { next } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import config from '../../../config/index.ts';
import DuruComponent from '../../../lib/bases/duru-component.ts';
import { StreamTypes } from '../../../lib/enums/index.ts';
import type { StartStream } from '../../../services/socket/index.ts';
import { nameForBox, WHOLE_SCREEN, type ShareSource } from '../../../services/stream/source.ts';
import { toggleFavourite } from '../../room-list/room-favourite-button/toggle-favourite.ts';
import { pickScreen } from '../../sharing/webrtc-bridge/capture.ts';
import { RoomActions } from '../room-features/actions.ts';
import { announceControlRequests } from '../room-features/control/requests.ts';
import { checkCamera } from '../room-features/share-camera/check-camera.ts';
import { offerDefaultRoom, showDefaultRoomDialog } from './default-room.ts';
import Nudges from './nudges.ts';
import Survey from './survey.ts';
import Uncombine from './uncombine/index.ts';

const ROOM = 'home.rooms.room';

interface ShareOptions {
  longPress?: boolean;
  selectedScreens?: number[];
  source?: ShareSource;
}

const isSameList = (a: number[], b: number[]) => a.length === b.length && a.every((value, index) => value === b[index]);

interface RoomSignature {
  Args: {
    needRoomCode: boolean;
    hasRoomCodeTokenSupport: boolean;
    onSubmitRoomCode: (issueToken: boolean) => void;
    /** Asks the user before they leave the room, because their clocks end then. */
    showLeaveDialog: boolean;
    onConfirmLeave: (confirmed: boolean) => void;
  };
  Blocks: { default: [] };
}

/**
 * The logic of the room's own screen. To begin a share, the client sends the box a request, and the share begins when
 * the box answers with `start_stream`. A presenter can also make the box send `start_stream`.
 */
export default class RouteRoom extends DuruComponent<RoomSignature> {
  /** What the user has last asked to share. */
  @tracked private selectedSource = WHOLE_SCREEN;
  /** The screen on which the user has asked for a share, until the box has answered. */
  private askedFrom: string | null = null;
  /**
   * Is true while the picker of displays is open for a share of the screen. The next property is the same for the
   * camera.
   */
  @tracked showStartScreenSharingOverlay = false;
  @tracked showStartCameraSharingOverlay = false;
  @tracked noTransitionsStartSharingOverlay = false;
  @tracked showPreviewConfirmDialog = false;
  @tracked showCameraAccessModal = false;
  /** The time from `performance.now()` at which this client's share began to run. */
  streamStartTime: number | null = null;

  actions = new RoomActions(this, this);
  nudges = new Nudges(this);
  survey = new Survey(this);
  uncombine = new Uncombine(this);

  constructor(owner: Owner, args: RoomSignature['Args']) {
    super(owner, args);
    const { socket } = this;
    socket.listen(this, {
      start_stream: this.handleStartStream,
      stop_stream: this.handleStopStream,
      my_display_unhidden: this.handleMyStreamUnhidden,
    });
    announceControlRequests(this);
    // The client may offer, in a notice, to make this the default room. Wait until the render is over, because a notice
    // that is added during a render makes the render fail.
    next(() => !this.isDestroying && offerDefaultRoom(this));
  }

  get showOnboarding() {
    const { currentUser, socket, storage } = this;
    if (!currentUser.enableOnboarding || currentUser.onboardingSkipped || !currentUser.isPresenter) return false;
    return !socket.emergency && storage.onboardingVersion !== config.onboardingVersion;
  }

  /** Is "camera" or "screen", for texts about the share. */
  get selectedName() {
    return nameForBox(this.selectedSource);
  }

  // Messages from the box

  handleStartStream = async (order: StartStream) => {
    const { overriddenStream } = this.socket;
    if (overriddenStream === StreamTypes.PORT_CHECK) {
      this.stream.startPortCheck(order.port_check_ports_tcp, order.port_check_ports_udp);
      return;
    }
    if (overriddenStream === StreamTypes.LOCAL) {
      const display = this.socket.getVideoDisplay(order.display_id);
      if (display) await this.stream.serveVideo(display);
      else this.logger.warn('the box wants a film for an unknown display');
      return;
    }

    // The user has already ended this share, but the box didn't know that when it sent the order to start.
    if (this.stream.ended.has(this.socket.myDisplay?.id ?? '')) {
      await this.stream.takeOff();
      return;
    }
    const isRestart = order.is_restart ?? false;
    const { hidden: isHidden, streamSource } = this.socket;
    // A presenter wants a preview of this user's screen. Stop an earlier share, because it would show the screen before
    // the user has agreed.
    if (isHidden && !this.socket.requestingControl) this.stream.stopSharing();
    if (await this.applet.attemptScreenShareIntercept({ isHidden, isRestart, streamSource })) {
      await this.socket.stopMyDisplay();
      return;
    }
    if (this.isDestroying) return;
    if (this.socket.hidden && !this.socket.requestingControl) {
      this.askForPreview();
      return;
    }
    const isAutomatic = isRestart && this.platform.hasAutomaticShare;
    const isScreen = this.stream.sources.ordered.kind === 'screen';
    await this.handleStartStreamConfirm(isScreen && !isAutomatic);
  };

  /** A presenter wants a preview of this user's screen. Ask the user before the client captures anything. */
  private askForPreview() {
    this.showPreviewConfirmDialog = true;
    const id = this.socket.myDisplay?.id;
    // The notice of the system stays when the user has answered in the window. It must not end the share then.
    const answer = (run: () => unknown) => () =>
      this.showPreviewConfirmDialog && this.socket.myDisplay?.id === id ? run() : undefined;
    this.notifications.show(
      'information',
      this.t('route_room_main.share_confirmation_text'),
      [
        { text: 'Confirm', onClick: answer(() => this.handleStartStreamConfirm(true)) },
        { text: 'Cancel', onClick: answer(() => this.handleStartStreamCancel()) },
      ],
      { desktopOnly: true },
    );
    // The window may still show the toolbar of an earlier share, which has no room for the question, or the picture of
    // the camera, which has ended.
    const screens = [`${ROOM}.camera-preview`, `${ROOM}.stream-toolbar`];
    if (screens.includes(this.router.currentRouteName ?? '')) this.router.transitionTo(ROOM);
  }

  @action
  async handleStartStreamConfirm(showInstructions = true) {
    this.showPreviewConfirmDialog = false;
    // The presenter may have withdrawn the request for a preview before the user has answered.
    if (!this.socket.myDisplay) return;
    // A browser has asked for the screen before the share began, so nothing is left to select.
    this.socket.showShareInstructions = showInstructions && !this.stream.picked?.active;
    const from = this.askedFrom ?? this.router.currentRouteName;
    try {
      if (!(await this.stream.startSharing(this.stream.sources.ordered))) {
        await this.handleStartStreamCancel();
        return;
      }
      await this.socket.waitForMyStream().then(
        () => this.handleStreamReady(from),
        () => {},
      );
    } finally {
      this.socket.showShareInstructions = false;
    }
  }

  @action
  async handleStartStreamCancel() {
    this.showPreviewConfirmDialog = false;
    await this.socket.stopMyDisplay();
  }

  handleStopStream = () => {
    this.showPreviewConfirmDialog = false;
    this.survey.shareEnded(this.streamStartTime);
    this.streamStartTime = null;
  };

  private handleStreamReady(from: string | null) {
    if (this.isDestroying) return;
    this.streamStartTime = performance.now();
    // The start may have taken long. If the user has opened another screen meanwhile, leave the user there.
    if (this.socket.hidden || this.router.currentRouteName !== from) return;
    if (this.socket.isSharingCamera) this.router.transitionTo(`${ROOM}.camera-preview`);
    else this.transitionToToolbar();
  }

  private transitionToToolbar() {
    const { currentRouteName } = this.router;
    if (currentRouteName === `${ROOM}.whiteboard` || !this.platform.hasToolbar || !this.stream.toolbarAfterSharing)
      return;
    this.stream.toolbarSourceRoute = currentRouteName;
    this.router.transitionTo(`${ROOM}.stream-toolbar`);
  }

  handleMyStreamUnhidden = async () => {
    const share = { isHidden: false, isRestart: false, streamSource: 'screen' };
    if (await this.applet.attemptScreenShareIntercept(share)) {
      this.logger.info('unhide stream: applet intercepted');
      await this.socket.stopMyDisplay();
      return;
    }
    this.logger.info('unhide stream: applet skipped');
    // The user has agreed that a presenter sees their screen, and may be reading something private in another window.
    this.notifications.show('screen-share', this.t('route_room.shown_notification'), [], { desktopOnly: true });
    this.transitionToToolbar();
    this.stream
      .activateStreamAudio()
      .catch((error: unknown) => this.logger.warn('the sound of the share did not start', { error }));
  };

  // Sharing

  startSharing = async ({ longPress = false, selectedScreens, source = WHOLE_SCREEN }: ShareOptions = {}) => {
    const { socket } = this;
    const useCamera = source.kind === 'camera';
    this.nudges.nudgeDeferred('streaming_started');
    this.survey.closeAsknicelyModal();
    if (useCamera && socket.isSharingCamera) {
      this.router.transitionTo(`${ROOM}.camera-preview`);
      return;
    }
    this.selectedSource = source;
    if (!selectedScreens && socket.asksWhereToShare(longPress)) {
      this.noTransitionsStartSharingOverlay = false;
      this.showStartScreenSharingOverlay = !useCamera;
      this.showStartCameraSharingOverlay = useCamera;
    } else {
      await this.startSharingSource(selectedScreens);
    }
  };

  hideStartSharingOverlay = () => {
    this.showStartScreenSharingOverlay = false;
    this.showStartCameraSharingOverlay = false;
  };

  startSharingSource = async (screens?: number[]) => {
    const { selectedSource: source, socket } = this;
    this.askedFrom = this.router.currentRouteName;
    try {
      // Ask the box only for a share that can begin: it ends what the display shows.
      if (source.kind !== 'camera' && !this.platform.canShareScreen) throw new Error('the screen can not be captured');
      await socket.setPausedShareAside();
      if (source.kind === 'camera' && !(await checkCamera(this))) return;
      if (source.kind === 'screen' && !(await pickScreen(this))) return;
      // The browser's question may have been open for minutes. Stop if the user has left the room or has chosen another
      // source.
      if (this.isDestroying || source !== this.selectedSource) return;
      await this.requestShare(source, screens);
    } catch (error) {
      this.logger.warn('failed to share', { error });
      if (this.isDestroying) return;
      this.notifications.showWarning(this.t('route_room.share_error_notification'));
    } finally {
      this.askedFrom = null;
      this.stream.dropPicked();
      if (!this.isDestroying) {
        // If the share's toolbar will open next, close the picker of displays at once, without an animation.
        if (!this.platform.isPhoneShell && this.stream.toolbarAfterSharing)
          this.noTransitionsStartSharingOverlay = true;
        this.hideStartSharingOverlay();
      }
    }
  };

  private async requestShare(source: ShareSource, screens?: number[]) {
    const { socket, stream } = this;
    const { myDisplay } = socket;
    const staysInPlace = !screens || !myDisplay || isSameList(screens, myDisplay.screens);
    const mayChange = socket.isSharing && stream.streamer?.streamType === StreamTypes.WEBRTC;
    const isRtc = source.kind !== 'screen' || this.platform.streamType === StreamTypes.WEBRTC;
    if (staysInPlace && mayChange && isRtc && (await stream.switchStreamSource(true, source))) return;
    await socket.shareMyScreen(screens, source);
  }

  cancelSharing = () => this.socket.stopMyDisplay();

  hideCameraAccessModal = () => {
    this.showCameraAccessModal = false;
  };

  // Making this room a favourite or the default room

  toggleFavourite = async () => {
    const { room } = this.socket;
    if (!room) return;
    await toggleFavourite(this, room, (isFavourite) =>
      this.t('route_room.toggle_favourite_error_icu', { isFavourite }),
    );
  };

  showDefaultRoomDialog = () => showDefaultRoomDialog(this);
}
