import { DisplayType } from '../../lib/enums/index.ts';
import type { Screen } from '../../models/room.ts';
import BoxFeatures from './features.ts';
import type { DisplayRecord } from './wire.ts';

type MaybeId = string | null | undefined;

const QUADRANTS = ['Top Left', 'Top Right', 'Bottom Left', 'Bottom Right'];

const isStream = ({ type }: DisplayRecord) => type === DisplayType.STREAM;
const coversOne = (screens: number[]) => screens.length === 1;

/** What the screens ask about the room. Nothing here is kept: every answer follows from the last pushes. */
export default class RoomViews extends BoxFeatures {
  // Displays

  get streamDisplays() {
    return this.displaysOfType(DisplayType.STREAM);
  }

  get videoDisplays() {
    return this.displaysOfType(DisplayType.VIDEO);
  }

  get widgetDisplays() {
    return this.displaysOfType(DisplayType.WIDGET);
  }

  getStreamDisplay(id: MaybeId) {
    return this.streamDisplays.find((display) => display.id === id) ?? null;
  }

  getVideoDisplay(id: MaybeId) {
    return this.videoDisplays.find((display) => display.id === id) ?? null;
  }

  getWidgetDisplay(id: MaybeId) {
    return this.widgetDisplays.find((display) => display.id === id) ?? null;
  }

  get displayCount() {
    return this.displays.length;
  }

  get noDisplays() {
    return this.displayCount === 0;
  }

  get receivedDisplays() {
    return this.displayList !== null;
  }

  get notReceivedDisplays() {
    return !this.receivedDisplays;
  }

  screenDisplay(roomPosition: number) {
    return this.displays.find(({ screens }) => screens.includes(roomPosition)) ?? null;
  }

  /** In a room whose screen is split, its quarters. */
  get screens(): Screen[] {
    const screens = this.room?.screens ?? [];
    if (!this.isQuadrants) return screens;
    const supports_vp9 = screens[0]?.supports_vp9 ?? false;
    return QUADRANTS.map((screen_name, index) => ({ room_position: index + 1, screen_name, supports_vp9 }));
  }

  get screenCount() {
    return this.screens.length;
  }

  get firstFreePreviewScreen() {
    if (!this.isQuadrants) return null;
    return this.screens.find(({ room_position }) => !this.screenDisplay(room_position)) ?? null;
  }

  // Whose display it is

  /** A stream is of the device whose picture it shows, also when somebody else has put it there. */
  displayBelongsToDevice(id: MaybeId, { client, data, type }: DisplayRecord) {
    if (!id || type === DisplayType.VIDEO) return false;
    const owner = type === DisplayType.STREAM ? (data.streamer?.id ?? client.id) : client.id;
    return owner === id;
  }

  displayBelongsToMe(display: DisplayRecord) {
    return this.displayBelongsToDevice(this.id, display);
  }

  displayStartedByMe({ client }: DisplayRecord) {
    return this.id !== null && client.id === this.id;
  }

  displayStartedByUser({ client }: DisplayRecord) {
    const { boxUserId, userType } = this.currentUser;
    return client.user_type === userType && client.user_id === boxUserId;
  }

  displayHibernating(display: DisplayRecord) {
    return isStream(display) && display.data.hibernating === true;
  }

  displayFrozen(display: DisplayRecord) {
    return isStream(display) && display.data.frozen === true;
  }

  displayHidden(display: DisplayRecord) {
    return isStream(display) && display.data.hidden === true;
  }

  displayReady({ data }: DisplayRecord) {
    return data.ready === true;
  }

  displayIsDeviceActive(id: MaybeId, display: DisplayRecord) {
    return this.displayBelongsToDevice(id, display) && !this.displayHibernating(display);
  }

  displayIsMyActiveStream(display: DisplayRecord) {
    return isStream(display) && this.displayIsDeviceActive(this.id, display);
  }

  getDeviceDisplay(id: MaybeId) {
    return this.streamDisplays.find((display) => this.displayIsDeviceActive(id, display)) ?? null;
  }

  getDeviceDisplayWidget(id: MaybeId) {
    return this.widgetDisplays.find((display) => this.displayIsDeviceActive(id, display)) ?? null;
  }

  /** Those that rest while another one streams, too. */
  getDeviceDisplays(id: MaybeId) {
    return this.streamDisplays.filter((display) => this.displayBelongsToDevice(id, display));
  }

  get myDisplay() {
    return this.getDeviceDisplay(this.id);
  }

  get myWidgetDisplay() {
    return this.getDeviceDisplayWidget(this.id);
  }

  get myDisplays() {
    return this.getDeviceDisplays(this.id);
  }

  get frozen() {
    return this.myDisplay?.data.frozen ?? false;
  }

  get hidden() {
    return this.myDisplay?.data.hidden ?? false;
  }

  get smoothness() {
    return this.myDisplay?.data.smoothness ?? 0;
  }

  get streamSource() {
    return this.myDisplay?.data.source ?? 'screen';
  }

  get isSharing() {
    return this.myDisplay?.data.ready === true;
  }

  get isSharingScreen() {
    return this.isSharing && this.streamSource !== 'camera';
  }

  get isSharingCamera() {
    return this.isSharing && this.streamSource === 'camera';
  }

  get visibleDisplays() {
    return this.streamDisplays.filter((display) => !this.displayHidden(display) || this.displayBelongsToMe(display));
  }

  // What this user may do with a display

  canStopDisplay(display: DisplayRecord) {
    if (this.displayStartedByUser(display) || this.displayBelongsToMe(display)) return true;
    return this.currentUser.isPresenter && (!this.presenterLock || display.client.presenter === false);
  }

  canControlDisplay(display: DisplayRecord) {
    return !this.displayHibernating(display) && this.maySee(display) && this.canStopDisplay(display);
  }

  canPauseStream(display: DisplayRecord) {
    return this.maySee(display) && this.hasFreezeFeature && this.canStopDisplay(display);
  }

  canSetMovieMode(display: DisplayRecord) {
    const smoothable = display.data.smoothable ?? false;
    return (
      this.hasMovieModeFeature && this.currentUser.enableMovieMode && smoothable && this.canControlDisplay(display)
    );
  }

  canSetVolume(display: DisplayRecord) {
    const audible = display.data.has_audio ?? false;
    return !this.roomMute && this.hasVolumeFeature && audible && this.canControlDisplay(display);
  }

  canSetPrivacyMode(display: DisplayRecord) {
    if (!this.hasDisplayPrivacyModeFeature || !this.currentUser.enablePrivacyMode) return false;
    const own = this.hasSameUserPrivacyModeFeature
      ? this.displayStartedByUser(display)
      : this.displayBelongsToMe(display);
    return own && this.maySee(display) && this.canStopDisplay(display);
  }

  get hasStoppableDisplays() {
    return this.displays.some((display) => this.canStopDisplay(display));
  }

  /** Others fill the room, and this user may not stop them. */
  get noStartableScreens() {
    const covered = this.displays.flatMap(({ screens }) => screens).length;
    return !this.noDisplays && !this.hasStoppableDisplays && covered === this.screenCount;
  }

  /** Nothing is shown there, or nothing that this user may not stop. */
  mayTakeScreen(roomPosition: number) {
    const display = this.screenDisplay(roomPosition);
    return !display || this.canStopDisplay(display);
  }

  // Who is in control

  get isOpen() {
    return this.accessMode === 'open';
  }

  get inControl() {
    return this.controlId === this.id;
  }

  get inPresenterControl() {
    return this.currentUser.isPresenter || this.isOpen;
  }

  get currentlyInControl() {
    return this.inPresenterControl || this.inControl;
  }

  get notInControl() {
    return !this.currentlyInControl;
  }

  /** The screens that this client controls. */
  get myControls() {
    return this.controlList?.[this.currentUser.sessionId] ?? [];
  }

  get noControls() {
    return this.controlList ? Object.keys(this.controlList).length === 0 : this.controlId === null;
  }

  get giveControlEnabled() {
    return this.session.read('organisation')?.market === 'education' && !this.isOpen && !this.studentLock;
  }

  // What can be started and stopped

  get notStartable() {
    return this.notInControl || this.noStartableScreens || this.signageLock;
  }

  get canShare() {
    if (this.notStartable) return false;
    if (!this.hasStreamHibernateFeature) return !this.isSharingScreen;
    return this.myDisplays.every((display) => this.displayHibernating(display) || this.displayFrozen(display));
  }

  get stoppable() {
    if (this.noDisplays && this.noControls && !this.activeApplet) return false;
    if (this.currentUser.isPresenter && !this.presenterLock) return true;
    return this.hasStoppableDisplays || this.activeApplet !== null;
  }

  get notStoppable() {
    return !this.stoppable;
  }

  /** Videos and widgets take the whole screen. */
  get notVideoableOrWidgetable() {
    return this.notStartable || (this.isQuadrants && !this.inPresenterControl && this.myControls.length < 4);
  }

  get canPlayLocalFiles() {
    if (this.platform.platform === 'browser' && !this.hasLocalVideoWebsocketsFeature) return false;
    return this.hasLocalVideoFeature;
  }

  // The room and its quarters

  get isMultiDisplay() {
    return this.room?.multipleBoxes ?? false;
  }

  get isRoomCombination() {
    return this.room?.isRoomCombination ?? false;
  }

  get roomName() {
    return this.storage.fakeRoomConnection ? 'FAKE ROOM CONNECTION' : (this.room?.name ?? 'Unknown');
  }

  get enableQuadrants() {
    return this.enableQuadrantsBox ?? this.currentUser.enableQuadrants;
  }

  get isQuadrants() {
    return !this.isMultiDisplay && (this.quadrants || (this.hasFlexibleQuadrantsFeature && this.enableQuadrants));
  }

  /** Whether the room's settings offer to split the screen; newer boxes split it by themselves. */
  get hasQuadrants() {
    return (
      !this.isMultiDisplay && this.enableQuadrants && this.hasQuadrantsFeature && !this.hasFlexibleQuadrantsFeature
    );
  }

  get hasChainEcho() {
    return this.isMultiDisplay && this.hasChainEchoFeature;
  }

  isDisplayQuadrant(id: MaybeId) {
    const display = this.getStreamDisplay(id);
    return this.isQuadrants && display !== null && coversOne(display.screens);
  }

  get anyQuadrants() {
    if (!this.isQuadrants) return false;
    const controls = Object.values(this.controlList ?? {});
    return [...this.displays.map(({ screens }) => screens), ...controls].some(coversOne);
  }

  // Screenshots

  displayScreenshotAvailable(display: DisplayRecord) {
    if (this.displayHidden(display) || !this.displayReady(display)) return false;
    if (this.displayBelongsToMe(display) && this.hasScreenshotSelfFeature) return true;
    return !(this.hasDisplayPrivacyModeFeature ? display.data.privacy_mode : this.privacyMode);
  }

  mayCaptureScreen(roomPosition: number) {
    const display = this.screenDisplay(roomPosition);
    return display !== null && this.displayScreenshotAvailable(display);
  }

  /** Something is shown whose picture may not be taken. */
  get hasPrivateScreens() {
    return this.displays.some((display) => !this.displayScreenshotAvailable(display));
  }

  get activeAppletScreenshotAvailable() {
    const { activeApplet } = this;
    if (!this.canScreenshotApplet || !activeApplet || activeApplet.hidden) return false;
    const secret = this.privacyMode || this.displays.some(({ data }) => data.privacy_mode);
    return activeApplet.applet_config?.enable_screenshot === true && !secret;
  }

  get screenshotAvailable() {
    if (this.activeAppletScreenshotAvailable) return 1;
    return this.displays.filter((display) => this.displayScreenshotAvailable(display)).length;
  }

  get firstScreenshotAvailable() {
    if (this.activeAppletScreenshotAvailable) return null;
    return this.displays.find((display) => this.displayScreenshotAvailable(display)) ?? null;
  }

  // What the class shares

  get sharedLink() {
    return this.sharedLinkv2 ?? this.sharedLinkv1;
  }

  pollIsMine(poll: { user_id?: string | null; user_type?: string | null }) {
    return poll.user_type === this.currentUser.userType && poll.user_id === this.currentUser.boxUserId;
  }

  get instantPollIsMine() {
    return this.instantPoll !== null && this.pollIsMine(this.instantPoll);
  }

  get instantPollIsNotMine() {
    return this.instantPoll !== null && !this.instantPollIsMine;
  }

  /** Where this client's stream goes. */
  get streamRoom() {
    if (this.spoofedRoom) return { type: 'spoofedRoom', spoofedRoom: this.spoofedRoom } as const;
    return this.room && ({ type: 'room', room: this.room } as const);
  }

  private get displays() {
    return this.displayList ?? [];
  }

  private displaysOfType(type: DisplayType) {
    return this.displays.filter((display) => display.type === type);
  }

  /** A hidden stream is a presenter's preview of a student. */
  private maySee(display: DisplayRecord) {
    return !this.displayHidden(display) || this.currentUser.isPresenter;
  }
}
