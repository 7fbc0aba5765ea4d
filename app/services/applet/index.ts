import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { uuid } from '../../lib/util/uuid.ts';
import type CloudService from '../cloud/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import type { Applet } from '../socket/subjects/applets.ts';
import type { AppletMessage } from './envelope.ts';
import type { Ack, PagePayload } from './messages.ts';

export type { Applet } from '../socket/subjects/applets.ts';
export type ViewMode = PagePayload<'client-view-mode-changed'>['mode'];

interface Interception {
  isHidden: boolean;
  isRestart: boolean;
  streamSource: string;
}

type Send = (message: AppletMessage) => void;
/** Resolves with null when the page doesn't acknowledge the message in time. */
type SendAndExpect = (message: AppletMessage) => Promise<Ack | null>;

const LIVE_CAPTIONS = 'Live Captions';
const WHITEBOARD = 'Whiteboard';
const BUILT_IN = [LIVE_CAPTIONS, WHITEBOARD];
const ROOM = 'home.rooms.room';
const SCREEN = `${ROOM}.applets`;

const isBuiltIn = ({ name }: Applet) => BUILT_IN.includes(name);

/** Makes the envelope for a message from the client to an applet's page. */
export const envelope = (type: string, payload: unknown): AppletMessage => ({
  message_id: uuid(),
  payload,
  source: 'duru-client',
  type,
});

/**
 * The applets of the room: web pages that run on the box, and in each client that has opened them. Only one applet runs
 * at a time. Two applets are built in and have buttons of their own: Live Captions and Whiteboard.
 */
export default class AppletService extends DuruService {
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare socket: SocketService;

  /**
   * The parameters with which the user has opened the applet in this client. The box gets them if this client starts
   * the applet there.
   */
  @tracked appletCustomParams: object | null = null;
  /** Whether the user has opened the room's applet in this client, which then shows it while the box runs it. */
  @tracked userActivatedApplet = false;
  /**
   * The built-in applet that the user wants instead of the running one. Is set while the user is asked to confirm the
   * change.
   */
  @tracked swapAppletTarget: 'live-captions' | 'whiteboard' | null = null;

  // The running applet's page sets the captions, the view mode, and whether the user may leave the room. When the page
  // closes, the client resets all three.

  @tracked captions: string[] = [];
  @tracked clientViewMode: ViewMode = 'normal';
  @tracked canLeaveRoom = true;

  /**
   * Is true from the request to start an applet until the box reports one that runs. In between, the box may report that
   * none runs, for example after a lost connection. The applets' screen must then stay open.
   */
  swappingApplet = false;
  sendToApplet: Send | null = null;
  sendAndExpectFromApplet: SendAndExpect | null = null;

  constructor(owner: Owner) {
    super(owner);
    const { socket } = this;
    socket.listen(this, { active_applet: this.handleActiveApplet });
  }

  // The applets that the room offers

  get genericApplets() {
    return (this.socket.applets ?? []).filter((applet) => !isBuiltIn(applet));
  }

  get liveCaptionsApplet() {
    return this.find(LIVE_CAPTIONS);
  }

  get whiteboardApplet() {
    return this.find(WHITEBOARD);
  }

  get liveCaptionsAppletName() {
    return this.liveCaptionsApplet?.display_name ?? LIVE_CAPTIONS;
  }

  get whiteboardAppletName() {
    return this.whiteboardApplet?.display_name ?? WHITEBOARD;
  }

  private find(wanted: string) {
    return this.socket.applets?.find(({ name }) => name === wanted) ?? null;
  }

  private isGeneric(id: string) {
    return this.genericApplets.some((applet) => applet.id === id);
  }

  get supportsWhiteboardApplet() {
    return this.socket.hasAppletStartV2Feature;
  }

  /** Whether the room's whiteboard applet is used instead of the client's own whiteboard. */
  get canUseWhiteboard() {
    const { enableApplets, isMultiDisplay } = this.socket;
    if (!this.supportsWhiteboardApplet || !enableApplets || isMultiDisplay) return false;
    return this.whiteboardApplet !== null && !this.platform.isMobile;
  }

  /** Whether a picture to draw on opens in the room's whiteboard applet. Another applet must not end for it. */
  get canAnnotate() {
    return this.canUseWhiteboard && (this.currentRunning === null || this.isWhiteboardRunning);
  }

  // The running applet

  get currentRunning() {
    return this.socket.activeApplet?.applet_config ?? null;
  }

  get isLiveCaptionsRunning() {
    return this.currentRunning?.name === LIVE_CAPTIONS;
  }

  get isWhiteboardRunning() {
    return this.currentRunning?.name === WHITEBOARD;
  }

  private get isBuiltInRunning() {
    return this.currentRunning !== null && isBuiltIn(this.currentRunning);
  }

  get isGenericAppletRunning() {
    return this.currentRunning !== null && this.isGeneric(this.currentRunning.id);
  }

  /**
   * Is true when the whiteboard applet runs hidden, nothing is on the room's displays, and nobody controls them. Live
   * Captions then replace the whiteboard without a question to the user.
   */
  get isOnlyHiddenWhiteboardRunning() {
    const { activeApplet, noControls, noDisplays } = this.socket;
    return this.isWhiteboardRunning && activeApplet?.hidden === true && noDisplays && noControls;
  }

  get isIframeRunning() {
    return this.currentRunning !== null && this.userActivatedApplet;
  }

  // Rights and buttons

  get canStartApplet() {
    return this.currentUser.isPresenter;
  }

  get steersRoom() {
    return this.canStartApplet || this.socket.inControl;
  }

  get showApplets() {
    return this.offersApplets && this.genericApplets.length > 0;
  }

  get showLiveCaptions() {
    return this.offersApplets && this.liveCaptionsApplet !== null;
  }

  private get offersApplets() {
    return this.socket.enableApplets === true && !this.platform.isPhoneShell;
  }

  get appletsDisabled() {
    return this.isBuiltInRunning || (!this.steersRoom && !this.currentRunning);
  }

  get liveCaptionsDisabled() {
    if (!this.steersRoom) return !this.isLiveCaptionsRunning;
    return this.currentRunning !== null && !this.isBuiltInRunning;
  }

  get whiteboardDisabled() {
    if (!this.currentRunning || this.isWhiteboardRunning) return false;
    return !(this.isLiveCaptionsRunning && this.steersRoom);
  }

  get whiteboardRoomButtonDisabled() {
    return this.canUseWhiteboard && this.whiteboardDisabled;
  }

  // Starting

  /**
   * Starts the applet on the box if this user may start it and it doesn't run yet. Afterwards, this client shows the
   * applet that the box runs, even if it is another one.
   */
  async activate(applet: Applet, customParams: object | null = null) {
    const { canStartApplet, currentRunning: running, logger, socket } = this;
    logger.info('activate', { canStartApplet, customParams, id: applet.id, name: applet.name, running: running?.id });
    this.appletCustomParams = customParams;
    this.userActivatedApplet = true;
    const alreadyRunning = running?.id === applet.id;
    if (alreadyRunning || !this.mayStart(applet)) {
      logger.info('activate: skipping startApplet', { alreadyRunning, canStartApplet });
      return;
    }
    this.swappingApplet = true;
    try {
      if (running && this.isBuiltInRunning) {
        logger.info('activate: stopping current applet before swap', { name: running.name });
        await socket.stopApplet();
      }
      void this.cloud.sendEvent('applet_activate', { applet_id: applet.id, applet_name: applet.name });
      logger.info('activate: calling socket.startApplet');
      await socket.startApplet(applet.id, customParams ?? undefined);
      logger.info('activate: socket.startApplet complete');
    } catch (error) {
      this.startFailed();
      throw error;
    }
  }

  private mayStart({ name }: Applet) {
    return this.steersRoom || (name === WHITEBOARD && !this.currentRunning);
  }

  private startFailed() {
    if (!this.swappingApplet) return;
    this.swappingApplet = false;
    if (!this.currentRunning) this.userActivatedApplet = false;
  }

  async activateLiveCaptions() {
    const { liveCaptionsApplet: applet } = this;
    if (!applet) this.logger.error('live captions applet not available');
    else if (this.isWhiteboardRunning && !this.isOnlyHiddenWhiteboardRunning) this.swapAppletTarget = 'live-captions';
    else await this.open(applet);
  }

  async activateWhiteboard() {
    const { whiteboardApplet: applet } = this;
    if (!applet) this.logger.error('whiteboard applet not available');
    else if (this.isLiveCaptionsRunning) this.swapAppletTarget = 'whiteboard';
    else await this.open(applet);
  }

  private async open(applet: Applet) {
    const { currentRouteName } = this.router;
    await this.activate(applet, applet.name === WHITEBOARD ? { mode: 'whiteboard' } : null);
    // The box may have taken long. If the user has opened another screen meanwhile, leave the user there.
    if (this.router.currentRouteName === currentRouteName) this.router.transitionTo(SCREEN);
  }

  /**
   * Tells the whiteboard applet to open the picture that the client has stored for it under `storageKey`. If the applet
   * isn't open in this client yet, this only opens it, and the applet fetches the picture by itself. Rejects when that
   * isn't possible.
   */
  async activateWhiteboardForAnnotation(storageKey: string) {
    const { isWhiteboardRunning, sendToApplet, whiteboardApplet: applet } = this;
    if (!applet) throw new Error('whiteboard applet not available');
    if (isWhiteboardRunning && sendToApplet) {
      sendToApplet(envelope('applet', { storageKey, type: 'set-annotation-background' }));
      return;
    }
    // If this user may not replace the running applet by the whiteboard, `activate` would open the running applet.
    if (!isWhiteboardRunning && !this.mayStart(applet)) throw new Error('another applet runs');
    await this.activate(applet, { mode: 'whiteboard' });
  }

  // The question before one built-in applet takes the other's place

  get swapTargetAppletName() {
    return this.swapAppletTarget === 'live-captions' ? this.liveCaptionsAppletName : this.whiteboardAppletName;
  }

  get swapCurrentAppletName() {
    return this.swapAppletTarget === 'live-captions' ? this.whiteboardAppletName : this.liveCaptionsAppletName;
  }

  hideSwapAppletDialog = () => {
    this.swapAppletTarget = null;
  };

  confirmSwapApplet = async () => {
    const applet = this.swapAppletTarget === 'live-captions' ? this.liveCaptionsApplet : this.whiteboardApplet;
    this.swapAppletTarget = null;
    if (applet) await this.open(applet);
  };

  // Messages to the applet's page

  registerAppletMessageSender(send: Send, sendAndExpect: SendAndExpect) {
    this.sendToApplet = send;
    this.sendAndExpectFromApplet = sendAndExpect;
  }

  /**
   * Forgets how to send messages to an applet's page that closes. If another applet's page has registered its own
   * functions meanwhile, these stay.
   */
  unregisterAppletMessageSender(send: Send) {
    if (this.sendToApplet !== send) return;
    this.sendToApplet = null;
    this.sendAndExpectFromApplet = null;
  }

  /**
   * Asks the running applet whether it takes over the share of this user's screen or camera. If this resolves with
   * true, the caller must end the client's own share.
   */
  async attemptScreenShareIntercept({ isHidden, isRestart, streamSource }: Interception) {
    const { currentRunning: running, logger, sendAndExpectFromApplet } = this;
    if (!running?.enable_screen_share_intercept) return false;
    if (!sendAndExpectFromApplet) {
      logger.error('failed to intercept screen share: no applet message sender registered');
      return false;
    }
    const share = { is_hidden: isHidden, is_restart: isRestart, stream_source: streamSource };
    const ack = await sendAndExpectFromApplet(envelope('screen-share-request', share));
    const answer = ack?.success ? ack.response?.payload : null;
    return isPlainRecord(answer) && answer.handled === true;
  }

  // What the box reports

  private handleActiveApplet = (before: Applet | null) => {
    const { currentRunning: running } = this;
    if (running) {
      // While one applet replaces another, the box may still report the old one. Only a report of the new one ends the
      // change.
      if (running.id !== before?.id) this.swappingApplet = false;
      return;
    }
    this.captions = [];
    this.canLeaveRoom = true;
    if (this.swappingApplet) return;
    this.userActivatedApplet = false;
    // When a built-in applet ends, close the applets' screen. After another applet, this screen itself decides whether
    // it stays open.
    const leaves = before !== null && !this.isGeneric(before.id);
    if (leaves && this.router.currentRouteName === SCREEN) this.router.transitionTo(ROOM);
  };

  /**
   * Resets what this service knows about the room's applet. Is called when the user has left the room, but not when
   * only the connection is lost, because the applet then goes on.
   */
  leaveRoom() {
    this.appletCustomParams = null;
    this.userActivatedApplet = false;
    this.swapAppletTarget = null;
    this.swappingApplet = false;
    this.captions = [];
    this.canLeaveRoom = true;
  }
}
