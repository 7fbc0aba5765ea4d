/*
 * Turns the current state of the room screen into one flat list of buttons. `featuresOf` reads the
 * services that hang on the screen, works out the conditions that several buttons share, and then
 * fills in each entry with its text, its look, whether it is visible and whether it can be
 * pressed. Entries that don't apply stay in the list with `shown` false, so whoever draws the list
 * has to respect that flag. The list is a snapshot: after a change of state it has to be built
 * again. Actions lead back to the screen's own methods or to its router.
 */
import type { TextKey } from '../../lib/texts.ts';
import type RouteRoom from './index.ts';

/**
 * One button of the room screen. `shown` and `disabled` are plain values taken while the list is
 * built, not functions, so an entry goes stale once the state behind it changes.
 */
export interface Feature {
  /** Features that take each other's place share a name: the button stays, and the keyboard's focus with it. */
  name: string;
  label: string;
  icon: string;
  /**
   * A CSS value. The entries below refer to custom properties, such as `var(--share)`, which must
   * be defined wherever the button is drawn.
   */
  colour: string;
  /**
   * Entries with the same `name` need conditions that exclude each other, or two buttons of one
   * name would appear at once.
   */
  shown: boolean;
  disabled: boolean;
  /** Without one the feature's own screen is yet to come, and the button with it. */
  action?: () => unknown;
  /**
   * Fixed English in the entries below, whatever the language of `label`.
   */
  ariaLabel?: string;
  /**
   * Two values mean that there is nothing to show: `countOf` gives an empty string for zero, while
   * the message and link entries give `undefined`.
   */
  badge?: string;
  featureNew?: boolean;
  inFlight?: boolean;
  /** What a press of half a second does, and its icon. */
  longAction?: () => unknown;
  longIcon?: string;
  /** Other programs press the button by this name. */
  link?: string;
  /** Keeps its size on phones. */
  fixedSize?: boolean;
  /** On phones each word stands on its own line. */
  forceWrap?: boolean;
}

const PENDING_LIMIT = 9;

/**
 * Shortens a count for a badge: 9 gives '9' and 10 gives '9+'. Zero is falsy, so `pending || ''`
 * turns it into an empty string instead of '0'.
 */
const countOf = (pending: number) => (pending > PENDING_LIMIT ? `${PENDING_LIMIT}+` : String(pending || ''));

/** Everything that can be done in a room, in its order: who sees it, and when it can be pressed. */
export function featuresOf(screen: RouteRoom): Feature[] {
  const { applet, currentUser, platform, socket, storage, stream } = screen;
  const text = (key: TextKey) => screen.t(key);
  const { isPresenter } = currentUser;
  // Whoever isn't a presenter counts as a student, so exactly one of the two flags holds. That
  // keeps the presenter's control button apart from the three for students.
  const isStudent = !isPresenter;
  const { canShare, isSharingCamera, isSharingScreen, notInControl, notVideoableOrWidgetable } = socket;
  // Blocks the window and camera buttons only if neither a screen nor a camera is shared and
  // `canShare` is false too. During a screen share this is false, so both buttons stay usable even
  // without `canShare`.
  const nothingToChange = !isSharingScreen && !isSharingCamera && !canShare;
  const { enableShareMessage } = currentUser;
  // Decides between the message button and the link button, which never show together. The link
  // button needs this to be false and `enableShareLink` to be set.
  const sharesMessages = enableShareMessage && socket.hasShareMessageFeature;
  const isDesktopLayout = !platform.isMobile;
  const ownQuestion = socket.ownInstantPoll?.questions?.[0];
  // Only null means that no poll runs; `undefined` would count as a running one.
  const pollRuns = socket.instantPoll !== null;
  // Splits the two poll buttons. A running poll with 'emoji' as the type of its first question
  // disables assessment, and another running poll disables polls. If a poll runs but there is no
  // own poll or question to look at, the type is `undefined`, so polls is the disabled one.
  const isWellbeing = pollRuns && ownQuestion?.type === 'emoji';

  // While nobody uses a quarter of the display, a short press takes the whole of it.
  const mayAsk = socket.isQuadrants && !socket.anyQuadrants && !socket.portraitMode;
  // The entries set this icon even while their `longAction` is `undefined`, so the icon alone
  // doesn't mean that a long press does anything.
  const QUARTER = 'display-quarter-top-left';

  // The three 'control' entries test the same flags in turn, so a student sees one of them at
  // most. A pending request comes first: with `requestingControl` and `inControl` both true, only
  // the cancel button shows.
  return [
    {
      name: 'share-screen',
      label: text('route_room_main.share_screen_button'),
      ariaLabel: 'Share Screen',
      icon: 'screen-share',
      colour: 'var(--share)',
      shown: true,
      disabled: !isSharingCamera && !stream.sourceId && !canShare,
      // The wrapper calls `startSharing` without options, whatever the button hands to its action.
      // The long press uses the same method with `longPress`, but is `undefined` when a screen is
      // already shared and `canShare` is false.
      action: () => screen.startSharing(),
      longAction: mayAsk && (canShare || !isSharingScreen) ? () => screen.startSharing({ longPress: true }) : undefined,
      longIcon: QUARTER,
      inFlight: screen.showStartScreenSharingOverlay,
      link: 'shareButton',
      forceWrap: true,
    },
    {
      name: 'share-window',
      label: text('route_room_main.share_window_button'),
      ariaLabel: 'Share Window',
      icon: 'share-window',
      colour: 'var(--share-more)',
      shown: currentUser.hasShareWindow,
      disabled: nothingToChange,
      featureNew: storage.isShareWindowNewFeature,
      link: 'shareButton',
      forceWrap: true,
    },
    {
      name: 'share-camera',
      label: text('route_room_main.share_camera_button'),
      ariaLabel: 'Share Camera',
      icon: 'share-camera',
      colour: 'var(--share-more)',
      shown: currentUser.hasShareCamera,
      disabled: nothingToChange,
      // `useCamera` tells this apart from a screen share. The long press looks at
      // `isSharingCamera` here, so during a screen share it can still be offered without
      // `canShare`.
      action: () => screen.startSharing({ useCamera: true }),
      longAction:
        mayAsk && (canShare || !isSharingCamera)
          ? () => screen.startSharing({ longPress: true, useCamera: true })
          : undefined,
      longIcon: QUARTER,
      inFlight: screen.showStartCameraSharingOverlay,
      featureNew: storage.isShareCameraNewFeature,
      link: 'shareButton',
      forceWrap: true,
    },
    {
      name: 'play-content',
      label: text(
        platform.hasPlayContent ? 'route_room_main.play_content_button' : 'route_room_main.play_video_button',
      ),
      icon: platform.hasPlayContent ? 'play-content' : 'play-video',
      colour: 'var(--content)',
      shown: currentUser.enableVideoDirect || socket.canPlayLocalFiles,
      disabled: notVideoableOrWidgetable,
      link: 'videoDirectButton',
      forceWrap: true,
    },
    {
      name: 'whiteboard',
      label: text('route_room_main.whiteboard_button'),
      icon: 'pencil',
      colour: 'var(--whiteboard)',
      shown: currentUser.enableWhiteboard,
      disabled: applet.whiteboardRoomButtonDisabled,
      featureNew: applet.canUseWhiteboard,
    },
    {
      name: 'give-control',
      label: text('route_room_main.give_student_control_button'),
      icon: 'give-control',
      colour: 'var(--control)',
      shown: socket.giveControlEnabled && isPresenter,
      disabled: false,
      badge: countOf(socket.controlRequests),
      // The student entries below hand over the screen's methods without a wrapper, so those
      // methods must already be bound to the screen.
      action: () => screen.router.transitionTo('home.rooms.room.give-control'),
    },
    {
      name: 'control',
      label: text('route_room_main.cancel_control_request_button'),
      icon: 'give-control',
      colour: 'var(--control)',
      shown: socket.giveControlEnabled && isStudent && socket.requestingControl,
      disabled: false,
      action: screen.cancelRequest,
    },
    {
      name: 'control',
      label: text('route_room_main.stop_control_button'),
      icon: 'give-control',
      colour: 'var(--control)',
      shown: socket.giveControlEnabled && isStudent && !socket.requestingControl && socket.inControl,
      disabled: false,
      action: screen.giveUpControl,
    },
    {
      name: 'control',
      label: text('route_room_main.request_control_button'),
      icon: 'give-control',
      colour: 'var(--control)',
      shown: socket.giveControlEnabled && isStudent && !socket.requestingControl && !socket.inControl,
      disabled: screen.requestLocked,
      action: screen.requestControl,
      forceWrap: true,
    },
    {
      name: 'classroom-stream',
      label: text('route_room_main.classroom_stream_button'),
      icon: 'livestream',
      colour: 'var(--share-more)',
      shown: socket.hasClassroomStreamFeature && isStudent,
      disabled: !socket.livestreamPermitted,
    },
    {
      name: 'clocks',
      label: text('route_room_main.clocks_timers_button'),
      icon: 'clocks-timers',
      colour: 'var(--clocks)',
      shown: currentUser.enableClocks && socket.hasClocksFeature,
      disabled: notVideoableOrWidgetable,
    },
    {
      name: 'live-captions',
      label: applet.liveCaptionsAppletName,
      icon: 'live-captions',
      colour: 'var(--captions)',
      shown: applet.showLiveCaptions,
      disabled: applet.liveCaptionsDisabled,
      fixedSize: true,
    },
    {
      name: 'screenshot',
      label: text('route_room_main.screenshot_button'),
      ariaLabel: 'Screenshot',
      icon: 'screenshot',
      colour: 'var(--screenshot)',
      shown: currentUser.enableScreenshotAndAnnotate,
      disabled: socket.screenshotAvailable === 0,
    },
    {
      name: 'share-message',
      label: text('route_room_main.message_class_button'),
      icon: 'message',
      colour: 'var(--message)',
      shown: sharesMessages,
      disabled: notInControl && !socket.sharedMessage,
      badge: socket.sharedMessage ? '1' : undefined,
      link: 'shareMessageButton',
      forceWrap: true,
    },
    {
      name: 'share-link',
      label: text('route_room_main.share_link_button'),
      icon: 'link',
      colour: 'var(--share-link)',
      shown: !sharesMessages && currentUser.enableShareLink,
      disabled: notInControl && !socket.sharedLink,
      badge: socket.sharedLink?.link ? '1' : undefined,
      link: 'shareLinkButton',
    },
    {
      name: 'assessment',
      label: text('route_room_main.assessment_button'),
      icon: 'assessment',
      colour: 'var(--assessment)',
      shown: isDesktopLayout && isPresenter && currentUser.enableFeedback,
      disabled: isWellbeing,
      fixedSize: true,
    },
    {
      name: 'polls',
      label: text('route_room_main.polls_button'),
      icon: 'polls',
      colour: 'var(--polls)',
      shown: isDesktopLayout && isPresenter && currentUser.enableFeedback,
      disabled: pollRuns && !isWellbeing,
      fixedSize: true,
    },
    {
      name: 'wellness',
      label: text('route_room_main.wellness_button'),
      icon: 'wellness',
      colour: 'var(--wellness)',
      shown: currentUser.enableWellness,
      disabled: notVideoableOrWidgetable,
    },
    {
      name: 'applets',
      label: text('route_room_main.applets'),
      ariaLabel: 'Applets',
      icon: 'star',
      colour: 'var(--applets)',
      shown: applet.showApplets,
      disabled: applet.appletsDisabled,
    },
  ];
}
